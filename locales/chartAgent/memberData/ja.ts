/**
 * Japanese names for the account, help and community tools, plus their error texts. The two
 * not-found codes share one general sentence that names no object, but each code still needs its
 * own key.
 */
export default {
  tool: {
    list_alerts: 'アラートを読み取る',
    read_watchlist: 'ウォッチリストを読み取る',
    watchlist_snapshot: 'ウォッチリストの現況を読み取る',
    read_alert_events: 'アラートの発動履歴を読み取る',
    read_script_library: 'スクリプトを読み取る',
    read_member_drawings: '自分の描画を読み取る',
    read_notifications: '通知を読み取る',
    search_help: 'ヘルプを検索',
    read_tickets: '問い合わせを読み取る',
    read_community_scripts: 'コミュニティのスクリプトを読み取る',
    read_review_workspace: '振り返りを読み取る',
    read_entry_context: '添付データを読み取る',
  },
  errorCode: {
    drawing_key_unsupported: 'この銘柄の保存済み描画はまだ読み取れません',
    member_data_unavailable: 'アカウントのデータは一時的に利用できません',
    ticket_not_found: '見つかりません',
    community_script_not_found: '見つかりません',
  },
}
