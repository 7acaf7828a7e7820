/**
 * Korean names for the account, help and community tools, plus their error texts. Price alerts are
 * 시세 알림 and notifications 알림 내역, because 알림 alone could mean either one.
 */
export default {
  tool: {
    list_alerts: '시세 알림 읽기',
    read_watchlist: '관심종목 읽기',
    watchlist_snapshot: '관심종목 현황 읽기',
    read_alert_events: '시세 알림 발생 기록 읽기',
    read_script_library: '스크립트 목록 읽기',
    read_member_drawings: '내 드로잉 읽기',
    read_notifications: '알림 내역 읽기',
    search_help: '도움말 검색',
    read_tickets: '내 문의 읽기',
    read_community_scripts: '커뮤니티 스크립트 읽기',
    read_review_workspace: '복기 읽기',
    read_entry_context: '첨부 데이터 읽기',
  },
  errorCode: {
    drawing_key_unsupported: '이 종목의 저장된 드로잉은 아직 읽을 수 없습니다',
    member_data_unavailable: '계정 데이터를 일시적으로 사용할 수 없습니다',
    ticket_not_found: '문의를 찾을 수 없습니다',
    community_script_not_found: '커뮤니티 스크립트를 찾을 수 없습니다',
  },
}
