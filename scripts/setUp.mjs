/**
 * Makes a fresh computer ready to run or test Ondraval: the locked packages, and the programs
 * that they call. It runs on whatever Node.js there is, before any package is installed.
 */
import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const PROJECT = join(dirname(fileURLToPath(import.meta.url)), '..');
const LOCK_FILE = join(PROJECT, 'package-lock.json');
/** A copy of the lock file that the packages were last installed from. */
const INSTALLED_FROM = join(PROJECT, 'node_modules', '.installed-from-lock');
/** The font that the screens were drawn for. Without it, another one takes more room. */
const FACE = '/usr/share/fonts/opentype/inter';
const FACES_PACKAGE = 'fonts-inter';

installThePackages();
installTheProgramsThatAreMissing();

function installThePackages() {
  const wanted = readFileSync(LOCK_FILE, 'utf8');
  if (existsSync(INSTALLED_FROM) && readFileSync(INSTALLED_FROM, 'utf8') === wanted) return;
  console.log('Installing the packages that Ondraval is built with.');
  run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error']);
  writeFileSync(INSTALLED_FROM, wanted);
}

function installTheProgramsThatAreMissing() {
  const missing = programsNeeded().filter(
    ({ name, setting }) => !(setting !== null && process.env[setting]) && !isOnThePath(name),
  );
  if (process.platform === 'linux' && process.getuid?.() === 0 && isOnThePath('apt-get')) {
    const packages = missing.map(({ debianPackage }) => debianPackage);
    if (!existsSync(FACE)) packages.push(FACES_PACKAGE);
    if (packages.length === 0) return;
    console.log(`Installing ${packages.join(', ')}.`);
    run('apt-get', ['update', '-qq']);
    run('apt-get', ['install', '-y', '-qq', ...packages], { DEBIAN_FRONTEND: 'noninteractive' });
    return;
  }
  for (const { name, setting, debianPackage } of missing) {
    console.error(
      `Ondraval needs ${name}: install it (on Debian: sudo apt-get install ${debianPackage})` +
        (setting === null ? '.' : `, or set ${setting} to the path of one.`),
    );
  }
  if (missing.length > 0) process.exit(1);
}

function programsNeeded() {
  return [
    { name: 'ffmpeg', setting: 'ONDRAVAL_FFMPEG', debianPackage: 'ffmpeg' },
    // openssl makes the certificates of tests and practice servers.
    { name: 'openssl', setting: null, debianPackage: 'openssl' },
    ...(process.platform === 'linux'
      ? [
          // Chromium shows the application's window where Electron can't be had.
          { name: 'chromium', setting: null, debianPackage: 'chromium' },
          // For tests and pictures, Chromium without a window: a page costs a third of what it
          // costs with one.
          {
            name: 'chromium-headless-shell',
            setting: 'ONDRAVAL_CHROMIUM',
            debianPackage: 'chromium-headless-shell',
          },
        ]
      : []),
  ];
}

function isOnThePath(name) {
  const fileName = process.platform === 'win32' ? `${name}.exe` : name;
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, fileName), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

/** What installers write is shown only if they fail. */
function run(program, programArguments, settings = {}) {
  const { status, error, stderr } = spawnSync(program, programArguments, {
    cwd: PROJECT,
    stdio: ['ignore', 'ignore', 'pipe'],
    encoding: 'utf8',
    maxBuffer: Infinity,
    shell: process.platform === 'win32',
    env: { ...process.env, ...settings },
  });
  if (status === 0) return;
  console.error(
    `${program} ${programArguments.join(' ')} failed${error ? `: ${error.message}` : `:\n${stderr}`}`,
  );
  process.exit(1);
}
