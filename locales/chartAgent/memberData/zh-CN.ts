/**
 * Simplified Chinese names for the account, help and community tools, plus their error texts.
 * Alerts are 预警 and notifications 通知, so the two kinds of message stay distinct.
 */
export default {
  tool: {
    list_alerts: '读取预警',
    read_watchlist: '读取自选股',
    watchlist_snapshot: '读取自选股快照',
    read_alert_events: '读取预警触发记录',
    read_script_library: '读取脚本库',
    read_member_drawings: '读取我的绘图',
    read_notifications: '读取通知',
    search_help: '检索帮助',
    read_tickets: '读取我的工单',
    read_community_scripts: '读取社区脚本',
    read_review_workspace: '读取复盘工作台',
    read_entry_context: '读取附带的数据',
  },
  errorCode: {
    drawing_key_unsupported: '暂不能读取这个标的已保存的绘图',
    member_data_unavailable: '账号数据暂时不可用',
    ticket_not_found: '找不到这个工单',
    community_script_not_found: '找不到这个社区脚本',
  },
}
