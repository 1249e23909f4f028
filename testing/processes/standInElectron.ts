/** The files of Electron that packing renames or fills in, where Electron itself can't be had. */
import { mkdirSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { temporaryFolder } from '../temporaryFolder.ts';

const require = createRequire(import.meta.url);
const HELPERS = ['', ' (GPU)', ' (Plugin)', ' (Renderer)'].map((of) => `Electron Helper${of}`);

/** Where Electron keeps what may be switched off in it: a mark, a version, and eight switches, all on. */
const SWITCHES = Buffer.from('dL7pKGdnNz796PbbjQWNKmHXBZaB9tsX\x01\x0811111111');

export function standInElectron(): string {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'electron.exe'), emptyWindowsProgram());
  writeFileSync(join(folder, 'LICENSES.chromium.html'), '');
  const contents = join(folder, 'Electron.app', 'Contents');
  mkdirSync(join(contents, 'Resources'), { recursive: true });
  makeABundle(contents, 'Electron');
  const frameworks = join(contents, 'Frameworks');
  for (const helper of HELPERS) makeABundle(join(frameworks, `${helper}.app`, 'Contents'), helper);
  const framework = join(frameworks, 'Electron Framework.framework');
  mkdirSync(framework);
  writeFileSync(join(framework, 'Electron Framework'), SWITCHES);
  return folder;
}

/** A Windows program with nothing in it but facts that can be changed. */
function emptyWindowsProgram(): Buffer {
  // Loaded without its types, which would bring a browser's types into all tests.
  const { NtExecutable, NtExecutableResource, Resource } = require('resedit');
  const program = NtExecutable.createEmpty(false, false);
  const resources = NtExecutableResource.from(program);
  const facts = Resource.VersionInfo.createEmpty();
  facts.setStringValues({ lang: 1033, codepage: 1200 }, { ProductName: 'Electron' });
  facts.outputToResourceEntries(resources.entries);
  resources.outputResource(program);
  return Buffer.concat([Buffer.from(program.generate()), SWITCHES]);
}

function makeABundle(contents: string, name: string): void {
  mkdirSync(join(contents, 'MacOS'), { recursive: true });
  writeFileSync(join(contents, 'MacOS', name), 'electron');
  const keys = `<key>CFBundleExecutable</key><string>${name}</string>`;
  writeFileSync(join(contents, 'Info.plist'), `<plist version="1.0"><dict>${keys}</dict></plist>`);
}
