// The lint rules. Those about imports are made from LAYERS, the table of folders in README.md.

const PAGE_SERVICES = ['services', 'app/kit', 'app/i18n', 'app/platform', 'locales']
const ENGINES = ['chart/engine', 'chart/indicators', 'chart/drawings', 'chart/worker', 'pine', 'analysis']

/** From the top down. A folder may import the folders of its own row and of all rows below it. */
const LAYERS = [
  ['app/start'],
  ['workbench'],
  ['features', 'agent', 'scripts'],
  ['chart/host'],
  ['market-data', 'state'],
  ENGINES,
  PAGE_SERVICES,
  ['packages/core'],
]

/** The engines and the folders beside the page know less: only themselves, `packages/core/` and what stands here. */
const NARROWER = {
  'chart/engine': ['app/i18n'],
  'chart/indicators': ['app/i18n', 'chart/engine'],
  'chart/drawings': ['app/i18n', 'chart/engine'],
  'chart/worker': ['app/i18n', ...ENGINES],
  pine: ['app/i18n'],
  analysis: ['app/i18n'],
  'local-services': [...ENGINES, 'app/i18n', 'locales'],
  'src/main': ['bridge'],
  bridge: ['src/main'],
}

/** These folders have no React, no store and no network: what they need is handed to them. */
const PURE = [...ENGINES, 'packages/core']

/** These folders and files are no part of the product, and may import anything. */
const WORKSHOP_FOLDERS = ['showcase', 'e2e', 'tools']
const WORKSHOP_FILES = '**/*.{test,testing,bench,pictures}.{ts,tsx}'

const ALL_FOLDERS = [...new Set([...LAYERS.flat(), ...Object.keys(NARROWER), ...WORKSHOP_FOLDERS])]

const NODE_GLOBALS = ['process', 'Buffer', 'require', '__dirname', '__filename', 'global', 'setImmediate']
const NETWORK_GLOBALS = ['fetch', 'XMLHttpRequest', 'WebSocket', 'EventSource']

const NO_PARENT_PATHS = { group: ['../**'], message: 'Import other folders as #folder/file.ts.' }
const NO_TEST_CODE = {
  group: ['**/*.testing.ts', '**/*.testing.tsx'],
  message: 'Only tests, benches and the showcase may import test code.',
}
const NO_REACT = {
  group: ['react', 'react/**', 'react-dom', 'react-dom/**', 'zustand', 'zustand/**', '#app/i18n/**/use*'],
  message: 'No React and no store here: what is needed is handed in.',
}

export default {
  plugins: ['typescript', 'unicorn', 'oxc', 'react', 'import'],
  options: { typeAware: true },
  categories: { correctness: 'error' },
  rules: {
    'import/default': 'off',
    'import/no-cycle': 'error',
    'no-restricted-imports': refuse(NO_PARENT_PATHS),
    'react/incompatible-library': 'off',
    'typescript/no-explicit-any': 'error',
    'typescript/no-misused-promises': 'error',
    'typescript/switch-exhaustiveness-check': ['error', { considerDefaultExhaustiveForUnions: true }],
  },
  // Of two overrides that set one rule for a file, the later one holds.
  overrides: [
    ...LAYERS.flatMap((row, index) => row.map((folder) => importsOf(folder, LAYERS.slice(index).flat()))),
    ...Object.entries(NARROWER).map(([folder, known]) => importsOf(folder, [folder, 'packages/core', ...known])),
    {
      files: [WORKSHOP_FILES, ...WORKSHOP_FOLDERS.map(filesOf)],
      rules: { 'no-restricted-imports': refuse(NO_PARENT_PATHS) },
    },
    {
      files: [...LAYERS.flat(), 'showcase'].map(filesOf),
      rules: { 'import/no-nodejs-modules': 'error', 'no-restricted-globals': ['error', ...NODE_GLOBALS] },
    },
    {
      files: PURE.map(filesOf),
      rules: {
        'no-restricted-globals': ['error', ...NODE_GLOBALS, ...NETWORK_GLOBALS],
        'no-restricted-properties': ['error', { property: 'fetch' }, { property: 'sendBeacon' }],
      },
    },
    {
      files: LAYERS.slice(0, LAYERS.indexOf(ENGINES)).flat().map(filesOf),
      rules: {
        'no-restricted-properties': [
          'error',
          {
            property: 'xToIndex',
            message: 'Ask the controller: `barAt` knows where a derived chart type has its bars.',
          },
        ],
      },
    },
    {
      files: ['**/*.{test,testing,bench}.ts'],
      rules: { 'import/no-nodejs-modules': 'off', 'no-restricted-globals': 'off', 'no-restricted-properties': 'off' },
    },
  ],
}

function importsOf(/** @type {string} */ folder, /** @type {string[]} */ known) {
  // The forbidden folders are named one by one: an exception written with "!" would also lift the other patterns.
  const upwards = {
    group: ALL_FOLDERS.filter((other) => !known.includes(other)).map((other) => `#${filesOf(other)}`),
    message: 'Imports point down the table in README.md.',
  }
  const patterns = [upwards, NO_PARENT_PATHS, NO_TEST_CODE, ...(PURE.includes(folder) ? [NO_REACT] : [])]
  return { files: [filesOf(folder)], rules: { 'no-restricted-imports': refuse(...patterns) } }
}

function filesOf(/** @type {string} */ folder) {
  return `${folder}/**`
}

function refuse(/** @type {object[]} */ ...patterns) {
  return ['error', { patterns }]
}
