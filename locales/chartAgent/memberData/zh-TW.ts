/**
 * Traditional Chinese names for the account, help and community tools, plus their error texts.
 * Alerts are 警示 and notifications 通知, a distinction that new labels should keep.
 */
export default {
  tool: {
    list_alerts: '讀取警示',
    read_watchlist: '讀取自選股',
    watchlist_snapshot: '讀取自選股快照',
    read_alert_events: '讀取警示觸發紀錄',
    read_script_library: '讀取腳本庫',
    read_member_drawings: '讀取我的繪圖',
    read_notifications: '讀取通知',
    search_help: '搜尋說明',
    read_tickets: '讀取我的工單',
    read_community_scripts: '讀取社群腳本',
    read_review_workspace: '讀取複盤工作台',
    read_entry_context: '讀取附帶的資料',
  },
  errorCode: {
    drawing_key_unsupported: '暫不能讀取這個標的已儲存的繪圖',
    member_data_unavailable: '帳號資料暫時無法使用',
    ticket_not_found: '找不到這個工單',
    community_script_not_found: '找不到這個社群腳本',
  },
}
