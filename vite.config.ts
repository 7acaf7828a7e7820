import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig, normalizePath, transformWithOxc, type Plugin, type Rolldown } from 'vite'
import manifest from './package.json' with { type: 'json' }
import { LOCALES } from './tools/check/compareLanguages.js'
import { parseEdition, type Edition } from './packages/core/markets/parseEdition.ts'

const PINE_SOURCE_HASH = hashSources(new URL('./pine/', import.meta.url))

/** The constants that a build writes into the code, for pages, workers and Node processes alike. */
export function buildSettings(edition: Edition = parseEdition(process.env['KESTRUNE_EDITION'])) {
  return {
    KESTRUNE_EDITION: JSON.stringify(edition),
    KESTRUNE_VERSION: JSON.stringify(manifest.version),
    __PINE_ENGINE_SOURCE_SHA256__: JSON.stringify(PINE_SOURCE_HASH),
  }
}

/** Of a folder's product code, the same on every machine. */
function hashSources(folder: URL): string {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.(?:test|testing|bench))\.ts$/.test(file))
    .map((file) => file.replaceAll('\\', '/'))
    .toSorted()
  const hash = createHash('sha256')
  for (const file of files) hash.update(`${file}\n`).update(readFileSync(new URL(file, folder)))
  return hash.digest('hex')
}

/** Writes the service worker beside the page. It names the page's first script, so its text changes with each build. */
function serviceWorker(): Plugin {
  const source = new URL('./services/updates/serviceWorker.worker.ts', import.meta.url)
  return {
    name: 'service-worker',
    applyToEnvironment: ({ name }) => name === 'client',
    async generateBundle(_, bundle) {
      const entry = Object.values(bundle).find(
        (file) => file.type === 'chunk' && file.facadeModuleId?.endsWith('index.html'),
      )
      const { code } = await transformWithOxc(readFileSync(source, 'utf8'), 'sw.ts')
      // It runs as a classic script, in which the empty export that marks a module is an error.
      const script = `const KESTRUNE_ENTRY = '/${entry?.fileName}'\n${code.replace('export {};', '')}`
      this.emitFile({ type: 'asset', fileName: 'sw.js', source: script })
    },
  }
}

/**
 * Returns the path of a file or folder as the bundler names it, with forward slashes on every system. Whatever has moved
 * would silently lose its place in the groups below.
 */
function pathOf(file: string): string {
  const path = normalizePath(fileURLToPath(new URL(file, import.meta.url)))
  if (!existsSync(path)) throw new Error(`vite.config.ts names ${file}, which is no more.`)
  return path
}

const CHART_WORKER = pathOf('chart/worker/chart.worker.ts')
const CHART_WORKER_ADDRESS = "new URL('./chart.worker.ts', import.meta.url)"

/**
 * Page and render worker run the same chart engine, and the first bars need both. Vite bundles a worker by itself, with
 * its own copy of everything. As an entry of the page's build, this worker shares the page's files instead, so that the
 * browser loads the engine once.
 */
function sharedChartWorker(): Plugin {
  return {
    name: 'shared-chart-worker',
    apply: 'build',
    enforce: 'pre',
    applyToEnvironment: ({ name }) => name === 'client',
    transform(code, id) {
      if (id === '\0vite/preload-helper.js') return withoutDocument(code)
      if (!code.includes(CHART_WORKER_ADDRESS)) return undefined
      const file = this.emitFile({ type: 'chunk', id: CHART_WORKER, name: 'chart.worker' })
      return code.replace(CHART_WORKER_ADDRESS, `import.meta.ROLLUP_FILE_URL_${file}`)
    },
  }
}

/** Vite's helper preloads what a late file imports, through the document. A worker has none, and goes without. */
function withoutDocument(helper: string): string {
  const code = helper
    .replace('deps && deps.length > 0', "deps && deps.length > 0 && typeof document !== 'undefined'")
    .replace('window.dispatchEvent', 'globalThis.dispatchEvent')
  if (!/typeof document[^]+globalThis\.dispatchEvent/.test(code)) throw new Error('Vite has another preload helper.')
  return code
}

const MARKET_DATA = pathOf('app/start/duties/MarketData.tsx')
const PAGE_START = pathOf('app/start/main.tsx')
/** What the workbench loads late and yet shows first. */
const FIRST_VIEW = pathOf('workbench/shell/MainLayout.tsx')
/** The workbench loads its frame after the first bars. The other surfaces show the same parts at once. */
const FRAME = [
  'workbench/shell/Frame.tsx',
  'workbench/phone/MobileShell.tsx',
  'workbench/chart-only/ChartOnlyLayout.tsx',
].map(pathOf)
/** What the workbench shows beside and over its charts at first. */
const FIRST_SCREENS = [
  'features/drawings/toolbar/DrawingToolbar.tsx',
  'features/watchlist/WatchlistPanel.tsx',
  'chart/host/legend/ChartOverlayTop.tsx',
].map(pathOf)
/** What loads after them although nobody has asked for it. */
const DUTIES = [
  'agent/chart-layer/AiLayerChip.tsx',
  'chart/engine/marks/MarksRenderer.ts',
  'chart/host/drawings/ChartDrawings.tsx',
  'scripts/library/startScriptLibrary.ts',
  'features/alerts/startAlerts.ts',
  'features/alerts/chartMenuRow.ts',
  'features/picker/StockPickerPopup.tsx',
  'features/rankings/dragon/marks/DragonTigerMarksProvider.ts',
  'features/training-hub/DrillHost.tsx',
  'features/training-hub/official/officialLobbyBadge.ts',
  'features/updates/UpdatePrompt.tsx',
  'features/updates/startUpdates.ts',
  'state/drawings/accountSteps.ts',
  'workbench/status-bar/DegradeSummaryDialog.tsx',
].map(pathOf)
/** They load when a chart first shows an analysis, which may be at once. */
const ANALYSES = pathOf('chart/indicators/analyses/AnalysesRenderer.ts')
/** What every surface loads right after its first bars. */
const UPKEEP = [
  'app/start/duties/MarketUpkeep.tsx',
  'chart/host/ChartUpkeep.tsx',
  'market-data/calendars/TradingCalendarRefresh.ts',
  'workbench/grid/CellHeader.tsx',
].map(pathOf)
/** The lists of texts that load before all others. Each is imported with a language as its query. */
const FIRST_TEXTS = pathOf('locales/firstTexts.ts')
const FRAME_TEXTS = pathOf('locales/frameTexts.ts')
const VIEW_TEXTS = pathOf('locales/viewTexts.ts')
const EARLY_TEXTS = /\/(first|frame|view)Texts\.ts\?([\w-]+)$/
/** With the query that `chart.worker.ts` puts on its texts. */
const WORKER_TEXT = /([\w-]+)\.ts\?chart$/
/** A larger module keeps a file of its own, and so does what imports one, or a screen would load much in vain. */
const MAX_JOINED_BYTES = 3000

/** What only one screen needs stays with it. */
const SHARED = { minShareCount: 2 }

/**
 * Left to itself, the bundler writes a file for each icon, hook and text that several late screens share, and a phone on
 * a weak line waits for every one of a hundred. These groups join them. Each takes along what its modules import.
 *
 * The chart's worker has no document, so nothing that it loads, now or later, may lie in a file with the page's code.
 */
const FILE_GROUPS: Rolldown.CodeSplittingGroup[] = [
  group('words', 11, (id, { words }) => words.has(id)),
  { debugName: 'early texts', name: (id, context) => moduleSetsOf(context).earlyTexts.get(id) ?? null, priority: 10 },
  { debugName: 'texts', name: (id) => WORKER_TEXT.exec(id)?.[1]?.replace(/^/, 'texts-') ?? null, priority: 10 },
  group('core', 9, (id, { worker, pageStart }) => worker.has(id) && pageStart.has(id)),
  group('engine', 8, (id, { workerStart }) => workerStart.has(id)),
  // None in the product. A journey's probe takes more of the worker's code into the page's start.
  group('probed', 8, (id, { worker }) => worker.has(id), { tags: ['$initial'] }),
  group('start', 7, (id, { worker }) => !worker.has(id), { tags: ['$initial'] }),
  group('data', 7, (id, { marketData, pageStart, worker }) => {
    return marketData.has(id) && !pageStart.has(id) && !worker.has(id)
  }),
  group('chart', 6, (id, { firstView, worker }) => firstView.has(id) && worker.has(id)),
  group('workbench', 6, (id, { firstView, worker }) => firstView.has(id) && !worker.has(id)),
  group('later-engine', 5, (id, { late, worker }) => late.has(id) && worker.has(id)),
  group('frame', 4, (id, { frame, worker }) => frame.has(id) && !worker.has(id), SHARED),
  group('upkeep', 3, (id, { upkeep, worker }) => upkeep.has(id) && !worker.has(id)),
  group('first-screens', 2, (id, { firstScreens, worker }) => firstScreens.has(id) && !worker.has(id), SHARED),
  group('duties', 1, (id, { late, worker }) => late.has(id) && !worker.has(id), SHARED),
  group('painters', 0, (id, { isSmall, worker }) => worker.has(id) && isSmall(id), SHARED),
  group('parts', 0, (id, { isSmall, worker }) => !worker.has(id) && isSmall(id), SHARED),
]

interface ModuleSets {
  /** What the page needs before it asks for a surface: no chart, which comes with the surface. */
  pageStart: ReadonlySet<string>
  /** What asks for the bars, as soon as it is there. */
  marketData: ReadonlySet<string>
  /** What the chart's worker loads at its start, and ever. */
  workerStart: ReadonlySet<string>
  worker: ReadonlySet<string>
  firstView: ReadonlySet<string>
  frame: ReadonlySet<string>
  upkeep: ReadonlySet<string>
  firstScreens: ReadonlySet<string>
  /** All that loads by itself after the frame. */
  late: ReadonlySet<string>
  /** Texts of one language with which code compares others. Nobody should load all that language's texts for them. */
  words: ReadonlySet<string>
  /** The file of each module. */
  earlyTexts: ReadonlyMap<string, string>
  /** Whether a module is small with all that it would take along. */
  isSmall: (id: string) => boolean
}

const moduleSets = new WeakMap<Rolldown.ChunkingContext, ModuleSets>()

function group(
  name: string,
  priority: number,
  belongs: (id: string, sets: ModuleSets) => boolean,
  more: Partial<Rolldown.CodeSplittingGroup> = {},
): Rolldown.CodeSplittingGroup {
  // The worker's own module stays alone: in the page it would take the page's messages and texts for the worker's.
  const isMember = (id: string, context: Rolldown.ChunkingContext) =>
    id !== CHART_WORKER && belongs(id, moduleSetsOf(context))
  return { ...more, debugName: name, priority, name: (id, context) => (isMember(id, context) ? name : null) }
}

function moduleSetsOf(context: Rolldown.ChunkingContext): ModuleSets {
  const known = moduleSets.get(context)
  if (known) return known
  const collect = (entries: readonly string[]) => collectModules(context, entries)
  const pageStart = collect([PAGE_START])
  const marketData = collect([MARKET_DATA])
  const workerStart = collect([CHART_WORKER])
  const worker = collectModules(context, [CHART_WORKER], { withLate: true })
  const firstView = collect([FIRST_VIEW])
  const frame = collect(FRAME)
  const upkeep = collect(UPKEEP)
  const firstScreens = collect(FIRST_SCREENS)
  const late = collect([...UPKEEP, ...FIRST_SCREENS, ...DUTIES])
  const isWords = (id: string) => id.includes('/locales/') && !pageStart.has(id)
  const words = new Set([...collect([ANALYSES]), ...late].filter(isWords))
  const earlyTexts = new Map(
    LOCALES.flatMap((locale) =>
      [FIRST_TEXTS, FRAME_TEXTS, VIEW_TEXTS].flatMap((path) => {
        const list = `${path}?${locale}`
        const texts = context.getModuleInfo(list)?.importedIds.filter((id) => id.endsWith(`/${locale}.ts`)) ?? []
        const name = `${EARLY_TEXTS.exec(list)?.[1]}-texts-${locale}`
        return [list, ...texts].map((id) => [id, name] as const)
      }),
    ),
  )
  const early = new Set([...workerStart, ...firstView, ...frame, ...late])
  const smallness = new Map<string, boolean>()
  const isSmall = (id: string): boolean => {
    const known = smallness.get(id)
    if (known !== undefined) return known
    smallness.set(id, true) // for modules that import each other
    const { code = '', importedIds = [] } = context.getModuleInfo(id) ?? {}
    // A text is for one language, and a joined file for all of them.
    const isJoined = !id.includes('/locales/') && (code?.length ?? 0) <= MAX_JOINED_BYTES && importedIds.every(isSmall)
    smallness.set(id, isJoined || early.has(id))
    return isJoined || early.has(id)
  }
  const sets = {
    pageStart,
    marketData,
    workerStart,
    worker,
    firstView,
    frame,
    upkeep,
    firstScreens,
    late,
    words,
    earlyTexts,
    isSmall,
  }
  moduleSets.set(context, sets)
  return sets
}

/** The entries with all that they import, now or also later. */
function collectModules(
  context: Pick<Rolldown.ChunkingContext, 'getModuleInfo'>,
  entries: readonly string[],
  { withLate = false } = {},
): Set<string> {
  const found = new Set(entries)
  for (const id of found) {
    const { importedIds = [], dynamicallyImportedIds = [] } = context.getModuleInfo(id) ?? {}
    for (const used of [...importedIds, ...(withLate ? dynamicallyImportedIds : [])]) found.add(used)
  }
  return found
}

const ICONS = pathOf('node_modules/lucide-react/dist/esm/')
const ICON_IMPORT = /import \{([^}]+)\} from 'lucide-react'/

/**
 * The icon package is one list of all its icons, so to the groups of files everybody who shows one icon needs them all.
 * This imports each icon from its own file.
 */
function iconsFromTheirFiles(): Plugin {
  const list = readFileSync(`${ICONS}lucide-react.mjs`, 'utf8')
  const files = new Map(
    [...list.matchAll(/export \{(.+)\} from '\.\/(.+)'/g)].flatMap(([, names, file]) =>
      [...names!.matchAll(/default as (\w+)/g)].map(([, name]) => [name, file] as const),
    ),
  )
  const importIcons = (names: string) =>
    [...names.matchAll(/(?<!type )\b[A-Z]\w*|createLucideIcon/g)].map(
      ([name]) => `import ${name} from ${JSON.stringify(ICONS + files.get(name))}`,
    )
  return {
    name: 'icons-from-their-files',
    apply: 'build',
    enforce: 'pre',
    transform(code) {
      const names = ICON_IMPORT.exec(code)?.[1]
      return names && code.replace(ICON_IMPORT, importIcons(names).join(';'))
    },
  }
}

/** The early texts are listed once, and are a module of its own for each language. */
function earlyTextsOfOneLanguage(): Plugin {
  return {
    name: 'early-texts-of-one-language',
    enforce: 'pre',
    transform(code, id) {
      const locale = EARLY_TEXTS.exec(id)?.[2]
      return locale && code.replaceAll("/*.ts'", `/${locale}.ts'`)
    },
  }
}

/** What stands on the page before all texts have arrived would show a bare key in place of a text that comes later. */
function refuseLateTexts(): Plugin {
  return {
    name: 'refuse-late-texts',
    applyToEnvironment: ({ name }) => name === 'client',
    buildEnd() {
      const textGroups = (ids: Iterable<string>) =>
        new Set([...ids].flatMap((id) => /\/locales\/(.+)\/en\.ts$/.exec(id)?.[1]?.replace('/', '.') ?? []))
      const all = textGroups(this.getModuleIds())
      const listedIn = (list: string) => textGroups(this.getModuleInfo(`${list}?en`)?.importedIds ?? [])
      const refuse = (entries: string[], lists: [string, ...string[]]) => {
        const listed = new Set(lists.flatMap((list) => [...listedIn(list)]))
        const early = new Set(entries)
        for (const id of early) {
          const { code = '', importedIds = [] } = this.getModuleInfo(id) ?? {}
          for (const used of importedIds) early.add(used)
          for (const [, family, word] of code?.matchAll(/["'`]([a-z]\w*)\.(\w+)/g) ?? []) {
            const group = [`${family}.${word}`, family!].find((name) => all.has(name))
            if (group && !listed.has(group)) this.error(`${lists[0]} lacks ${group}, which ${id} uses.`)
          }
        }
      }
      refuse([PAGE_START, FIRST_VIEW], [FIRST_TEXTS])
      refuse([...FRAME, ...UPKEEP], [FRAME_TEXTS, FIRST_TEXTS])
      refuse([...FIRST_SCREENS, ...DUTIES, ANALYSES], [VIEW_TEXTS, FRAME_TEXTS, FIRST_TEXTS])
    },
  }
}

const LANGUAGE = /\/locales\/([\w-]+)\.ts$/

/**
 * Tests and the development server load each module by itself, and a language has more than 500 files. There it is one
 * module.
 */
function joinedTexts(): Plugin {
  const folder = pathOf('locales/')
  return {
    name: 'joined-texts',
    apply: 'serve',
    enforce: 'pre',
    transform(code, id) {
      const locale = LANGUAGE.exec(id)?.[1]
      const glob = /import\.meta\.glob<LocaleCatalog>\([^]+?\},?\s*\)/.exec(code)?.[0]
      if (!locale || !glob) return undefined
      const excluded = [...glob.matchAll(/'!\.\/(.+?)\*\*'/g)].map(([, start]) => start!)
      const texts = readdirSync(folder, { recursive: true, encoding: 'utf8' })
        .map((file) => file.replaceAll('\\', '/'))
        .filter((file) => file.endsWith(`/${locale}.ts`) && !excluded.some((start) => file.startsWith(start)))
        .map((file) => {
          this.addWatchFile(folder + file)
          return `'./${file}': ${readFileSync(folder + file, 'utf8').replace('export default', '')}`
        })
      return code.replace(glob, () => `{${texts.join(',')}}`)
    },
  }
}

/** Of two files that import each other, one runs before what it needs, and a class may then extend nothing. */
function refuseCircularFiles(): Plugin {
  return {
    name: 'refuse-circular-files',
    applyToEnvironment: ({ name }) => name === 'client',
    generateBundle(_, bundle) {
      const waiting = new Map(
        Object.values(bundle).flatMap((file) =>
          file.type === 'chunk' ? [[file.fileName, file.imports] as const] : [],
        ),
      )
      for (let count = 0; count !== waiting.size;) {
        count = waiting.size
        for (const [name, imports] of waiting) if (!imports.some((other) => waiting.has(other))) waiting.delete(name)
      }
      if (waiting.size > 0) this.error(`These files import each other: ${[...waiting.keys()].join(', ')}`)
    },
  }
}

/** A worker has no document, so a file that joins one of its modules with the page's code could not load there. */
function refusePageCodeInWorker(): Plugin {
  return {
    name: 'refuse-page-code-in-worker',
    applyToEnvironment: ({ name }) => name === 'client',
    generateBundle(_, bundle) {
      const ids = [...this.getModuleIds()]
      const worker = ids.find((id) => /[\\/]chart\.worker\.ts$/.test(id))
      // The groups of files, and all below, would then find none of the worker's modules.
      if (worker && !ids.includes(CHART_WORKER)) this.error(`${worker} is not known as ${CHART_WORKER}.`)
      const modules = collectModules(this, [CHART_WORKER], { withLate: true })
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const loaded = new Set(chunks.filter(({ moduleIds }) => moduleIds.includes(CHART_WORKER)))
      for (const { fileName, moduleIds, imports, dynamicImports } of loaded) {
        const foreign = moduleIds.find((id) => !id.startsWith('\0') && !modules.has(id))
        if (foreign) this.error(`The chart's worker loads ${fileName}, in which there is ${foreign}.`)
        const used = new Set([...imports, ...dynamicImports])
        for (const chunk of chunks) if (used.has(chunk.fileName)) loaded.add(chunk)
      }
    },
  }
}

export default defineConfig({
  plugins: [
    react(),
    iconsFromTheirFiles(),
    earlyTextsOfOneLanguage(),
    joinedTexts(),
    serviceWorker(),
    sharedChartWorker(),
    refuseCircularFiles(),
    refusePageCodeInWorker(),
    refuseLateTexts(),
  ],
  define: buildSettings(),
  worker: { format: 'es' },
  // Named ahead, because a package found later makes the development server reload the page, also under a test.
  optimizeDeps: {
    noDiscovery: true,
    include: [
      '@floating-ui/react-dom',
      'echarts/charts',
      'echarts/components',
      'echarts/core',
      'echarts/renderers',
      'lucide-react',
      'pinyin-pro',
      'react',
      'react-dom',
      'react-dom/client',
      'wouter/use-browser-location',
      'zustand',
      'zustand/middleware',
      'zustand/vanilla',
    ],
  },
  builder: {}, // builds every environment
  environments: {
    // The code editor is one file of 4 MB, which loads only when it is opened. The benches watch the first scripts.
    client: {
      build: {
        outDir: 'dist/page',
        chunkSizeWarningLimit: 4500,
        rolldownOptions: { output: { codeSplitting: { groups: FILE_GROUPS } } },
      },
    },
    // One script, which the desktop shell runs in every document of its windows.
    bridge: {
      consumer: 'client',
      build: {
        outDir: 'dist/bridge',
        copyPublicDir: false,
        rolldownOptions: {
          input: { bridge: 'src/main/shell/browser/page/main.ts' },
          output: { format: 'iife', entryFileNames: '[name].js' },
        },
      },
    },
    ssr: {
      build: {
        outDir: 'dist/node',
        rolldownOptions: {
          input: {
            services: 'local-services/main.ts',
            desktop: 'src/main/index.ts',
            'backtest.thread': 'local-services/operations/agent/backtest/backtest.thread.ts',
            'fills.thread': 'local-services/operations/alerts/evaluation/fills.thread.ts',
            'scriptKind.thread': 'local-services/operations/community/scriptKind.thread.ts',
            'screenshot.thread': 'local-services/operations/review/screenshots/screenshot.thread.ts',
            'jsonTexts.thread': 'local-services/operations/workspace/jsonTexts.thread.ts',
          },
          // All in one folder, so that any of them finds the worker beside itself.
          output: { chunkFileNames: '[name]-[hash].js' },
        },
      },
    },
  },
})
