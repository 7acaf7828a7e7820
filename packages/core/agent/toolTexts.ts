/** The agent's tools whose texts stand with the data that they read. */
const TOOLS_BY_GROUP = {
  'chartAgent.marketData.tool': [
    'read_realtime_quote',
    'read_market_overview',
    'read_resonance_score',
    'read_chart_patterns',
    'read_wyckoff_structure',
    'read_market_news',
    'read_market_calendar',
    'read_dragon_tiger_market',
    'read_dragon_tiger_seat',
    'read_daily_brief',
  ],
  'chartAgent.marketData.referenceTool': [
    'read_stock_reference',
    'read_sector',
    'read_limit_pool',
    'screen_stocks',
    'read_range_attribution',
    'read_futures_reference',
  ],
  'chartAgent.memberData.tool': [
    'list_alerts',
    'read_watchlist',
    'watchlist_snapshot',
    'read_alert_events',
    'read_script_library',
    'read_member_drawings',
    'read_notifications',
    'search_help',
    'read_tickets',
    'read_community_scripts',
    'read_review_workspace',
    'read_entry_context',
  ],
}

/**
 * Written out in full because these keys don't end in the tool's name, so they can't be put
 * together from a group as the others are.
 */
const DATASET_TOOLS = {
  discover_research_datasets: 'chartAgent.researchDatasets.toolDiscover',
  read_research_dataset: 'chartAgent.researchDatasets.toolRead',
}

/**
 * Turns the groups round, from tool to key: "read_sector" leads to
 * "chartAgent.marketData.referenceTool.read_sector". A tool belongs in one group only, since a
 * later entry would replace an earlier one.
 */
const KEYS = new Map([
  ...Object.entries(TOOLS_BY_GROUP).flatMap(([group, tools]) =>
    tools.map((tool) => [tool, `${group}.${tool}`] as const),
  ),
  ...Object.entries(DATASET_TOOLS),
])

/** The key of the text by which a step of an answer is called. */
export function toolTextKey(toolName: string): string {
  // A tool in neither table gets a key under the progress texts: "calculate_summary" becomes
  // "chartAgent.progress.tool.calculate_summary". Nothing here checks that such a text exists.
  return KEYS.get(toolName) ?? `chartAgent.progress.tool.${toolName}`
}
