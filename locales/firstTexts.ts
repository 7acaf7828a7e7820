import type { LocaleCatalog } from './assembleCatalog.ts'

/**
 * The texts of what a page loads before its first bars. Those of `frameTexts.ts` and `viewTexts.ts` come right after
 * them, and all others with the first screen that somebody opens. A build fails when one is missing here.
 *
 * It is imported with a language as its query, such as `firstTexts.ts?en`, and then holds that language alone.
 */
export const texts = import.meta.glob<LocaleCatalog>(
  [
    './{chrome,common}/*.ts',
    './accountUi/{auth,common}/*.ts',
    './askAi/scene/*.ts',
    './chartScaleCompare/{compare,priceScale}/*.ts',
    './chartUi/{aiLayer,chartShell,common,contextMenu,dragonList,indicator,indicatorHooks,intraday,quickSearch,replay}/*.ts',
    './dataUi/{datafeed,errors,indicatorNames,kline,market,pipeline}/*.ts',
    './indicatorsUi/mainforce/*.ts',
    './marketIntel/connectionLimit/*.ts',
    './miscUi/{appShell,feedback,overlay}/*.ts',
    './platformUi/{formatters,hooks,lazyLoad,timezone}/*.ts',
    './renderUi/{agentNote,canvas,chart,indicatorValue,legend,rangeSelect,weekdays}/*.ts',
    './residualUi/{auth,dataAccess,http,list,store,timeframe}/*.ts',
    './rightPanel/{row,watchlist}/*.ts',
    './scriptingUi/chart/*.ts',
    './shellUi/{chartGrid,chartWindow,common,errorBoundary,mainLayout}/*.ts',
    './stateUi/{auth,chart,persistence,symbol,watchlist}/*.ts',
    './toolbar/{moreMenu,tf,timeframes}/*.ts',
  ],
  { eager: true, import: 'default' },
)
