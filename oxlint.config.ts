/*
 * Sets the lint rules for the repository, and above all which folder may import from which.
 * General rules come first; the overrides then turn two tables, rooms and floors, into import bans
 * for the files of those folders. One helper makes a pattern out of folder names, another wraps
 * patterns in an override. Where several overrides fit one file, the later one decides, so their
 * order matters: the Electron exceptions come after the rooms, single floors after the screens as
 * a whole, and tests last, freed from the bans.
 */
import { defineConfig, type OxlintOverride } from 'oxlint';

/** Each program's room, and the rooms that it must not import from. */
const ROOMS: Record<string, string[]> = {
  'programs/shared': ['capture', 'finish', 'main', 'recordings', 'screens'],
  'programs/recordings': ['capture', 'finish', 'main', 'screens'],
  'programs/capture': ['finish', 'main', 'screens'],
  'programs/finish': ['capture', 'main', 'screens'],
  'programs/main': ['../capture', '../finish', 'screens'],
  practice: ['programs', 'screens'],
};

/** The screens' floors from the top. Each imports from those below it, never from one above. */
const FLOORS = [
  ['teams'],
  ['session'],
  ['desk'],
  ['transcription'],
  ['council', 'recording'],
  ['broadcast'],
  ['capture'],
  ['kit'],
  ['microsoft', 'vorbels'],
  ['words', 'device'],
];

const FOR_TESTS = ['practice', 'testing', 'tests'];
/**
 * Matches 'electron' and 'electron/main', but neither a package whose name merely begins so nor a
 * relative path with electron in it.
 */
const ELECTRON = {
  regex: '^electron(/|$)',
  message: "Only the Electron runtime and the bridge's head know Electron.",
};
const NODE = { regex: '^node:', message: 'The screens also run where there is no Node.js.' };

export default defineConfig({
  plugins: ['typescript', 'import', 'unicorn', 'oxc', 'promise'],
  categories: { correctness: 'error', suspicious: 'error' },
  ignorePatterns: ['out', 'node_modules'],
  rules: {
    'import/no-cycle': ['error', { ignoreTypes: false }],
    'typescript/no-floating-promises': 'error',
    'typescript/no-misused-promises': 'error',
    'typescript/switch-exhaustiveness-check': 'error',
    'typescript/no-explicit-any': 'error',
    'typescript/no-unnecessary-type-assertion': 'error',
    'no-await-in-loop': 'off',
    'no-shadow': 'off',
    'no-control-regex': 'off',
    'no-unmodified-loop-condition': 'off',
    'typescript/unbound-method': 'off',
    'unicorn/no-array-sort': 'off',
    'typescript/no-unsafe-type-assertion': 'off',
  },
  overrides: [
    {
      files: ['screens/**'],
      plugins: ['typescript', 'import', 'unicorn', 'oxc', 'promise', 'react', 'jsx-a11y'],
      rules: {
        'react/react-in-jsx-scope': 'off',
        'react/rules-of-hooks': 'error',
        'react/exhaustive-deps': 'error',
        'typescript/switch-exhaustiveness-check': [
          'error',
          { considerDefaultExhaustiveForUnions: true },
        ],
      },
    },
    {
      files: ['screens/**', 'tests/screens/**'],
      rules: { 'import/no-unassigned-import': ['error', { allow: ['**/*.css'] }] },
    },
    noImports('tools/**', {
      regex: '^[^.]|^\\.\\./',
      message: 'tools/ imports nothing: everything may import it.',
    }),
    noImports(
      'protocol/**',
      { regex: '^[^.]', message: 'protocol/ needs no package: every program and page imports it.' },
      from(['programs', 'screens', ...FOR_TESTS]),
    ),
    ...Object.entries(ROOMS).map(([room, others]) =>
      noImports(`${room}/**`, from([...others, ...FOR_TESTS]), ELECTRON),
    ),
    ...['programs/main/runtime/electron/**', 'programs/main/bridge/electronHead.ts'].map((file) =>
      noImports(file, from(['../capture', '../finish', 'screens', ...FOR_TESTS])),
    ),
    noImports('screens/**', from(['programs', ...FOR_TESTS]), ELECTRON, NODE),
    ...FLOORS.flatMap((rooms, floor) =>
      rooms.map((room) => {
        const above = FLOORS.slice(0, floor).flat();
        return noImports(
          `screens/${room}/**`,
          from(['programs', ...FOR_TESTS, ...above]),
          ELECTRON,
          NODE,
        );
      }),
    ),
    { files: ['**/*.test.ts', '**/*.test.tsx'], rules: { 'no-restricted-imports': 'off' } },
  ],
});

/**
 * The regex is tried on the import as it is written, not on the file it leads to. '^[^.]' thus
 * means a package, as relative imports begin with a dot.
 */
interface NotToImport {
  regex: string;
  message: string;
}

function noImports(files: string, ...patterns: NotToImport[]): OxlintOverride {
  return { files: [files], rules: { 'no-restricted-imports': ['error', { patterns }] } };
}

/**
 * For capture and finish the regex is (^|/)(capture|finish)/, which matches '../capture/x.ts' but
 * not '../recapture/x.ts'. A name given as '../capture' has its dots escaped and matches only
 * behind a step up, so './capture/x.ts' passes.
 */
function from(rooms: string[]): NotToImport {
  const names = rooms.map((room) => room.replace('../', '\\.\\./')).join('|');
  return {
    regex: `(^|/)(${names})/`,
    message:
      'A room that this one does not import from: docs/programs.md has the rooms and floors.',
  };
}
