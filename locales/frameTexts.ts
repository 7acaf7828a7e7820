import type { LocaleCatalog } from './assembleCatalog.ts'

/**
 * The texts of the workbench's frame, of the phone, of the page with a single chart, and of what keeps charts live. They
 * load besides the first texts, by the rules of `firstTexts.ts`.
 */
export const texts = import.meta.glob<LocaleCatalog>(
  [
    './{alertsPanel,auction,chartAgent,chartAgentStructure,drillSessionUi,mobileMe,news,settings,shortcutHelp}/*.ts',
    './askAi/{entry,menu,question,subject}/*.ts',
    './chartAgent/{entry,replay}/*.ts',
    './chartUi/picker/*.ts',
    './chrome/lazyFallbacks/*.ts',
    './configUi/{common,layout,onboarding,toolbarMore}/*.ts',
    './dataUi/{freshness,snapshot}/*.ts',
    './eduPanel/panel/*.ts',
    './marketIntel/boards/*.ts',
    './miscUi/{mobile,training}/*.ts',
    './panelExtras/{feedback,marketData}/*.ts',
    './platformUi/{firstRunTask,toast}/*.ts',
    './reviewFlow/panel/*.ts',
    './rightPanel/{market,row}/*.ts',
    './scriptStudio/{backtestExport,editor}/*.ts',
    './settings/language/*.ts',
    './shellUi/{affiliate,chartOnly,communityQr,dailyBrief,dataSource,globalModals,invite,mobileAi,mobileMeTab,mobileShell,mobileTabs,notification,onboarding,userStatus,whatsNew}/*.ts',
    './stateUi/drawing/*.ts',
    './sweepUi/marketTab/*.ts',
    './theme/names/*.ts',
    './toolbar/{chartTypes,chartTypesShort,statusBar,topbar}/*.ts',
  ],
  { eager: true, import: 'default' },
)
