/**
 * English names for the tools that read account, help and community data, plus texts for their
 * error codes. Keys in both groups are snake_case identifiers and must not be translated.
 * member_data_unavailable describes a temporary state, unlike the two not-found codes.
 */
export default {
  tool: {
    list_alerts: 'Read alerts',
    read_watchlist: 'Read watchlist',
    watchlist_snapshot: 'Read watchlist snapshot',
    read_alert_events: 'Read alert triggers',
    read_script_library: 'Read script library',
    read_member_drawings: 'Read my drawings',
    read_notifications: 'Read notifications',
    search_help: 'Search help',
    read_tickets: 'Read my tickets',
    read_community_scripts: 'Read community scripts',
    read_review_workspace: 'Read Review workspace',
    read_entry_context: 'Read the entry attachment',
  },
  errorCode: {
    drawing_key_unsupported: 'Saved drawings of this instrument cannot be read yet',
    member_data_unavailable: 'Account data is temporarily unavailable',
    ticket_not_found: 'Ticket not found',
    community_script_not_found: 'Community script not found',
  },
}
