import type { CatalogFiles } from '#app/i18n/catalog/catalogLoaders.ts'
import { restrictCatalogTo } from '#app/i18n/i18n.ts'
import { installRoundRectGuard } from '#chart/engine/frames/installRoundRectGuard.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { ChartWorker } from './ChartWorker.ts'
import type { PageMessage } from './messages.ts'

installRoundRectGuard()

// The texts that the main canvas draws. A painter that takes a text from another group adds that group here. The query
// makes them modules of their own. Otherwise the page's catalogue, which the build joins to one file, would break apart.
restrictCatalogTo(
  import.meta.glob(
    [
      '/locales/renderUi/*/*.ts',
      '/locales/indicatorsUi/{smc,mainforce,dow,chanlun,units}/*.ts',
      '/locales/chartUi/{advancedIndicators,chartShell,common}/*.ts',
      '/locales/platformUi/{formatters,timezone}/*.ts',
    ],
    { import: 'default', query: '?chart' },
  ) as CatalogFiles,
)

const worker = new ChartWorker({
  post: (message, transfer = []) => self.postMessage(message, transfer),
  fonts: self.fonts,
})

listen(self, 'message', (event: MessageEvent<PageMessage>) => worker.chartWorkerOnMessage(event.data))
listen(self, 'messageerror', () => reportError(new Error('ChartWorker: a message could not be read')))
