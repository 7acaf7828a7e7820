import { assembleCatalog, type LocaleCatalog } from './assembleCatalog.ts'

/**
 * The texts of what a page loads before its first bars. All others come right after them, or with the code of the first
 * screen that somebody opens before. A build fails when one is missing here.
 *
 * It is imported with a language as its query, such as `firstTexts.ts?en`, and then holds that language alone.
 */
export const catalog = assembleCatalog(
  import.meta.glob<LocaleCatalog>(
    [
      './{alertsPanel,auction,chartAgent,chartAgentStructure,chrome,common,drillSessionUi}/*.ts',
      './{mobileMe,news,settings,shortcutHelp,shortcutItems}/*.ts',
      './renderUi/{agentNote,canvas,chart,indicatorValue,legend,rangeSelect,weekdays}/*.ts',
      './accountUi/{auth,common,community}/*.ts',
      './askAi/{entry,menu,question,scene,subject}/*.ts',
      './chartAgent/{entry,replay}/*.ts',
      './chartScaleCompare/{compare,priceScale}/*.ts',
      './chartUi/{aiLayer,chartShell,common,contextMenu,dragonList,indicator,indicatorHooks}/*.ts',
      './chartUi/{intraday,picker,quickSearch,replay,resonance}/*.ts',
      './chrome/lazyFallbacks/*.ts',
      './configUi/{common,layout,onboarding,toolbarMore}/*.ts',
      './dataUi/{datafeed,errors,freshness,indicator,kline,market,pipeline,snapshot}/*.ts',
      './eduPanel/panel/*.ts',
      './indicatorsUi/mainforce/*.ts',
      './marketIntel/{boards,connectionLimit}/*.ts',
      './miscUi/{appShell,feedback,mobile,overlay,training}/*.ts',
      './panelExtras/{feedback,marketData}/*.ts',
      './platformUi/{firstRunTask,formatters,hooks,lazyLoad,timezone,toast}/*.ts',
      './residualUi/{auth,dataAccess,http,store,timeframe}/*.ts',
      './reviewFlow/panel/*.ts',
      './rightPanel/{market,row,watchlist}/*.ts',
      './scriptStudio/{backtestExport,editor}/*.ts',
      './scriptingUi/chart/*.ts',
      './shellUi/{affiliate,chartGrid,chartWindow,common,communityQr,dailyBrief,dataSource,errorBoundary}/*.ts',
      './shellUi/{chartOnly,mobileAi,mobileMeTab,mobileShell,mobileTabs}/*.ts',
      './shellUi/{globalModals,invite,mainLayout,notification,onboarding,userStatus,whatsNew}/*.ts',
      './stateUi/{auth,chart,persistence,symbol,watchlist}/*.ts',
      './settings/language/*.ts',
      './sweepUi/marketTab/*.ts',
      './theme/names/*.ts',
      './toolbar/{chartTypes,chartTypesShort,moreMenu,statusBar,tf,timeframes,topbar}/*.ts',
    ],
    { eager: true, import: 'default' },
  ),
)
