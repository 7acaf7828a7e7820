import type { LocaleCatalog } from './assembleCatalog.ts'

/**
 * The texts of what shows or starts by itself after the frame: the drawing tools, the watchlist, the legend, alerts and
 * notices. They load besides those of `frameTexts.ts`, by the rules of `firstTexts.ts`. All other texts wait for the
 * first screen that somebody opens.
 */
export const texts = import.meta.glob<LocaleCatalog>(
  [
    './{drillHonorUi,template}/**/*.ts',
    './accountUi/watchlist/*.ts',
    './chartAgent/alertCard/*.ts',
    './chartMisc/{chanlunText,tutorial}/*.ts',
    './chartScaleCompare/mobile/*.ts',
    './chartUi/{advancedIndicators,chanLunExplain,drawing,drawingGuide,inlineTextEditor,mobileDrawing,patterns,resonance,volumeSettings,wyckoff}/*.ts',
    './configUi/{drawing,drawingTools}/*.ts',
    './contestUi/watch/*.ts',
    './dataUi/{categories,indicator,productKinds,reference}/*.ts',
    './drillLobbyUi/{badge,official}/*.ts',
    './drillReviewUi/controls/*.ts',
    './drillShareUi/poster/*.ts',
    './drillUi/{arena,board,elapsed,league,name,perf,rank,records}/*.ts',
    './indicatorsUi/{chanlun,dow,smc,units}/*.ts',
    './panelExtras/{alertCloud,alertCreate,alertList,batchImport,dragonDaily,resonance}/*.ts',
    './platformUi/{alerts,services}/*.ts',
    './renderUi/{analysis,divergence,drawing,magnet,measure,position}/*.ts',
    './residualUi/watchlist/*.ts',
    './rightPanel/{groups,markets,menu}/*.ts',
    './scriptStudio/{common,fileOps,range}/*.ts',
    './scriptingMeta/script/*.ts',
    './scriptingUi/{catalog,cloud,history,templateWords}/*.ts',
    './shellUi/{degrade,mobileWatchlist,stockPicker,updatePrompt,watchlistGroup}/*.ts',
    './stateUi/notifications/*.ts',
    './toolbar/watchlist/*.ts',
  ],
  { eager: true, import: 'default' },
)
