import { availableParallelism } from 'node:os'
import { relative } from 'node:path'
import { playwright } from '@vitest/browser-playwright'
import { defaultExclude, defineConfig, type TestProjectInlineConfiguration } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'
import { BROWSER_START_TIMEOUT_MS, findBrowser } from './tools/browser.js'
import type { Plugin } from 'vite'
import { keepModules } from './tools/testing/keepModules.ts'
import page, { buildSettings } from './vite.config.ts'

const GLOBAL_EDITION_TESTS = '**/*.global.test.ts'
/** They watch the desktop window's processes in a way that only Linux has. */
const DESKTOP_JOURNEYS = ['e2e/desktop/**', 'e2e/everyButton/chartWindow.test.ts', 'e2e/week/sunday.test.ts']
/**
 * It only ends a test that hangs. The longest take a minute and a half by themselves, and four times as long on a machine
 * that runs several suites at once.
 */
const TIMEOUT_MS = 900_000
/** Longer than a busy machine may hold up a page, a worker or a service. A wait ends as soon as its state is there. */
const POLL_TIMEOUT_MS = 120_000

/** The steps of a shorter journey stand in other files. Such journeys visit every screen, and take the longest. */
const SHORT_FILE_BYTES = 3000

/**
 * A long file that begins last keeps the others' cores waiting. Where tests have run before, the times of that run decide.
 * A fresh clone knows none. It begins with the short files, and goes on with the largest. With the largest alone in front,
 * a whole run took three minutes longer.
 */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files)
    const { cache, config } = this.ctx
    const isShort = ({ project, moduleId }: TestSpecification) => {
      const key = `${project.name}:${relative(config.root, moduleId)}`
      const { size = Infinity } = cache.getFileStats(key) ?? {}
      return !cache.getFileTestResults(key) && size < SHORT_FILE_BYTES
    }
    return [...sorted.filter(isShort), ...sorted.filter((file) => !isShort(file))]
  }
}

/** What one test file in Node leaves behind must not reach the next. */
const FRESH = {
  setupFiles: ['tools/testing/forgetLastFile.ts', 'tools/testing/setup.ts'],
  sequence: { setupFiles: 'list' as const },
}

/** A module that lists files, such as the texts of a language, changes with them. Vitest would keep most of these too. */
function compileListsAnew(): Plugin {
  return {
    name: 'compile-lists-anew',
    configureVitest({ experimental_defineCacheKeyGenerator: defineKey }) {
      defineKey(({ sourceCode }) => (sourceCode.includes('import.meta.glob') ? false : undefined))
    },
  }
}

function project(
  test: TestProjectInlineConfiguration['test'],
  define = buildSettings('cn'),
): TestProjectInlineConfiguration {
  return {
    plugins: [...page.plugins!, compileListsAnew()],
    worker: page.worker,
    define,
    test: {
      isolate: false,
      testTimeout: TIMEOUT_MS,
      hookTimeout: TIMEOUT_MS,
      setupFiles: 'tools/testing/setup.ts',
      expect: { poll: { timeout: POLL_TIMEOUT_MS } },
      ...test,
    },
  }
}

export default defineConfig({
  test: {
    // A run begins with the compiled modules of earlier ones. To compile them took longer than many folders' tests.
    experimental: { fsModuleCache: true },
    sequence: process.env['KESTRUNE_SHUFFLE'] ? {} : { sequencer: LongestFirst },
    // The first page waits until the packages are bundled for it, while the tests in Node already keep the cores busy.
    browser: { connectTimeout: TIMEOUT_MS },
    projects: [
      project({
        name: 'node',
        ...FRESH,
        globalSetup: 'tools/trainClassifiers.js',
        include: ['**/*.test.ts'],
        exclude: [...defaultExclude, 'e2e/**', GLOBAL_EDITION_TESTS],
      }),
      project(
        {
          name: 'global',
          ...FRESH,
          globalSetup: 'tools/trainClassifiers.js',
          include: [GLOBAL_EDITION_TESTS],
        },
        buildSettings('global'),
      ),
      {
        ...project({
          name: 'page',
          include: ['**/*.test.tsx'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            viewport: { width: 1280, height: 800 },
            provider: playwright({
              // Without it `expect.element` and clicks wait as long as their test may take, and ignore the time for polls.
              actionTimeout: POLL_TIMEOUT_MS,
              launchOptions: { executablePath: findBrowser(), timeout: BROWSER_START_TIMEOUT_MS },
            }),
            instances: [{ browser: 'chromium' }],
          },
          // Files share a browser but not a document: what one leaves on the page must not reach the next.
          isolate: true,
        }),
        plugins: [...page.plugins!, keepModules()],
        optimizeDeps: { include: [...page.optimizeDeps!.include!, 'vitest-browser-react'] },
      },
      project({
        name: 'journeys',
        // After the others: two browsers at once would crowd the cores, and tests that wait for frames would time out.
        sequence: { groupOrder: 1 },
        // Their browsers share the cores' caches: more of them at once take more of the processor for the same steps.
        maxWorkers: Math.ceil(availableParallelism() * 0.75),
        include: ['e2e/**/*.test.ts', ...(process.env['KESTRUNE_PICTURES'] ? ['e2e/**/*.pictures.ts'] : [])],
        exclude: [...defaultExclude, ...(process.platform === 'linux' ? [] : DESKTOP_JOURNEYS)],
        globalSetup: 'e2e/harness/setup.ts',
      }),
      ...(process.env['KESTRUNE_HOLDUPS'] ? [project({ name: 'week', include: ['e2e/week/*.test.ts'] })] : []),
      ...(process.env['KESTRUNE_TRIAL_SEED'] ? [project({ name: 'trials', include: ['e2e/trials/*.trial.ts'] })] : []),
    ],
  },
})
