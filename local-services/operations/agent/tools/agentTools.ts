/*
 * Gathers the agent's tools under the names by which they are called, and derives from that one
 * object the types for a tool's name, its arguments and its data. Nothing is run here: the object
 * holds the definitions as their own modules export them. A new tool needs an import and an entry,
 * and the four types then follow by themselves. Reading tools and tools that propose a change
 * stand side by side with nothing in the object to tell them apart, so code that has to treat them
 * differently must look at the definitions.
 */
import type { z } from 'zod'
import { readReviewWorkspace } from '#local-services/operations/review/readReviewWorkspace.ts'
import { createPriceAlert, manageAlert } from './actions/alertTools.ts'
import { changeSettings } from './actions/changeSettings.ts'
import { manageNotification, submitSupportTicket } from './actions/messageTools.ts'
import { manageDrawingComposition, manageTemplate } from './actions/savedSetTools.ts'
import { updateReview } from './actions/reviewTools.ts'
import { changeWatchlist, manageWatchlistGroup, reorderWatchlist } from './actions/watchlistTools.ts'
import { drawOnChart, eraseChartDrawings, setChartView, setResearchTool } from './actions/chartTools.ts'
import { noteOnIndicator, setChartIndicator } from './actions/indicatorTools.ts'
import { runPineDraft, saveScript } from './actions/draftTools.ts'
import {
  deleteScripts,
  installCommunityScript,
  renameScript,
  restoreScriptVersion,
  runScript,
} from './actions/scriptTools.ts'
import {
  applyIndicatorTemplate,
  controlReplay,
  editMemberDrawings,
  setWorkspace,
  switchChartSymbol,
} from './actions/workspaceTools.ts'
import { readPatterns } from './analyses/readPatterns.ts'
import { readResonance } from './analyses/readResonance.ts'
import { readTrendLine } from './analyses/readTrendLine.ts'
import { readWyckoff } from './analyses/readWyckoff.ts'
import { analyzeStructure } from './analyzeStructure.ts'
import { calculateSummary } from './calculateSummary.ts'
import { compareInstruments } from './compareInstruments.ts'
import { discoverResearchDatasets, readResearchDataset } from './datasets/readResearchDataset.ts'
import { findInstruments } from './findInstruments.ts'
import { readCompanyFinancials } from './market/readCompanyFinancials.ts'
import { readDailyBrief } from './market/readDailyBrief.ts'
import { readDragonSeat } from './market/readDragonSeat.ts'
import { readDragonTigerMarket } from './market/readDragonTiger.ts'
import { readLimitPool } from './market/readLimitPool.ts'
import { readMarketOverview } from './market/readMarketOverview.ts'
import { readAnnouncements, readMarketNews, readStockNews } from './market/readNews.ts'
import { screenStocks } from './market/screenStocks.ts'
import { readSector } from './market/readSector.ts'
import { readStockReference } from './market/readStockReference.ts'
import { listAlerts, readAlertEvents } from './member/alerts.ts'
import { readNotifications, readTickets } from './member/messages.ts'
import { readEntryContext } from './member/readEntryContext.ts'
import { readMemberDrawings } from './member/readMemberDrawings.ts'
import { readWatchlist } from './member/readWatchlist.ts'
import { readCommunityScripts, readScriptLibrary } from './member/scripts.ts'
import { searchHelp } from './member/searchHelp.ts'
import { watchlistSnapshot } from './member/watchlistSnapshot.ts'
import { readChartAnalyses } from './readChartAnalyses.ts'
import { readIndicator } from './readIndicator.ts'
import { readPineDraft } from './readPineDraft.ts'
import { readPineReference } from './readPineReference.ts'
import { readOrderBook } from './readOrderBook.ts'
import { readQuotes } from './readQuotes.ts'
import { readReport } from './readReport.ts'
import { readTimeframes } from './readTimeframes.ts'
import { runStrategy } from './runStrategy.ts'
import { writePineScript } from './writePineScript.ts'

/** Everything that reads something for an answer, or proposes a change. The page finds the texts of a step under the same names. */
export const AGENT_TOOLS = {
  find_instruments: findInstruments,
  calculate_summary: calculateSummary,
  read_realtime_quote: readQuotes,
  compare_instruments: compareInstruments,
  read_indicator: readIndicator,
  read_report: readReport,
  read_timeframes: readTimeframes,
  analyze_structure: analyzeStructure,
  read_trend_line: readTrendLine,
  read_chart_patterns: readPatterns,
  read_wyckoff_structure: readWyckoff,
  read_resonance_score: readResonance,
  read_order_book: readOrderBook,
  read_stock_reference: readStockReference,
  read_company_financials: readCompanyFinancials,
  read_news_evidence: readStockNews,
  read_announcements: readAnnouncements,
  read_chart_analyses: readChartAnalyses,
  run_backtest: runStrategy,
  read_pine_reference: readPineReference,
  read_pine_draft: readPineDraft,
  write_pine_script: writePineScript,
  discover_research_datasets: discoverResearchDatasets,
  read_research_dataset: readResearchDataset,
  read_market_overview: readMarketOverview,
  read_daily_brief: readDailyBrief,
  read_sector: readSector,
  read_limit_pool: readLimitPool,
  screen_stocks: screenStocks,
  read_dragon_tiger_market: readDragonTigerMarket,
  read_dragon_tiger_seat: readDragonSeat,
  read_market_news: readMarketNews,
  watchlist_snapshot: watchlistSnapshot,
  read_watchlist: readWatchlist,
  list_alerts: listAlerts,
  read_alert_events: readAlertEvents,
  read_member_drawings: readMemberDrawings,
  read_script_library: readScriptLibrary,
  read_community_scripts: readCommunityScripts,
  read_notifications: readNotifications,
  read_tickets: readTickets,
  read_review_workspace: readReviewWorkspace,
  read_entry_context: readEntryContext,
  search_help: searchHelp,
  draw_on_chart: drawOnChart,
  erase_chart_drawings: eraseChartDrawings,
  annotate_indicator: noteOnIndicator,
  set_chart_indicator: setChartIndicator,
  apply_indicator_template: applyIndicatorTemplate,
  set_research_tool: setResearchTool,
  set_chart_view: setChartView,
  set_workspace: setWorkspace,
  control_replay: controlReplay,
  switch_chart_symbol: switchChartSymbol,
  edit_member_drawings: editMemberDrawings,
  create_price_alert: createPriceAlert,
  manage_alert: manageAlert,
  change_watchlist: changeWatchlist,
  manage_watchlist_group: manageWatchlistGroup,
  reorder_watchlist: reorderWatchlist,
  change_settings: changeSettings,
  manage_notification: manageNotification,
  submit_support_ticket: submitSupportTicket,
  manage_template: manageTemplate,
  update_review: updateReview,
  manage_drawing_composition: manageDrawingComposition,
  run_pine_draft: runPineDraft,
  save_script: saveScript,
  run_script: runScript,
  rename_script: renameScript,
  delete_scripts: deleteScripts,
  restore_script_version: restoreScriptVersion,
  install_community_script: installCommunityScript,
}

/**
 * Taken with typeof from an object that carries no annotation, so the compiler remembers each
 * entry's own schema and result. Annotating AGENT_TOOLS with a general record type would widen
 * this: ToolName would become plain string, and the two generic types below could no longer tell
 * one tool from another. If the object ever needs checking against a shape, "satisfies" does so
 * without that loss.
 */
export type AgentTools = typeof AGENT_TOOLS
/**
 * A union of the literal keys, such as 'find_instruments' | 'read_pine_draft'. Renaming a key
 * therefore breaks typed callers at compile time, which is how they are found. The union is gone
 * at run time, so a name that arrives as a plain string has to be looked up among the keys before
 * it can count as a ToolName.
 */
export type ToolName = keyof AgentTools
/**
 * What a caller writes, before the schema has parsed it, hence z.input; the run methods take
 * z.output, the parsed form. The two differ as soon as a schema has defaults or transforms. For
 * 'read_resonance_score' the timeframes may be left out here, because that schema marks them
 * optional. An entry without a zod schema under "args" would make this line fail to compile.
 */
export type ToolArguments<Name extends ToolName> = z.input<AgentTools[Name]['args']>
/**
 * Just the "data" part of what a tool's run returns; its evidence and blocks are not included.
 * Awaited lets async and plain run methods stand together: readTrendLine returns its result
 * directly, while readPatterns returns a promise, and both come out as the bare reading. With a
 * union of names for Name the result is a union of their data, so narrow the name first to get one
 * reading.
 */
export type ToolData<Name extends ToolName> = Awaited<ReturnType<AgentTools[Name]['run']>>['data']
