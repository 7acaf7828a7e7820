/**
 * Korean texts for changing notifications; 알림 메시지 keeps them distinct from price alerts, 시세 알림.
 */
export default {
  kind: '알림 메시지',
  aria: '알림 메시지 변경',
  mark_read: '알림 메시지 {count}개를 읽음으로 표시',
  delete_read: '읽은 알림 메시지 모두 삭제: {count}개',
  apply: {
    mark_read: '읽음으로 표시',
    delete_read: '삭제',
  },
  undoTitle: '다시 읽지 않음으로 표시',
  deleteNote: '되돌릴 수 없습니다.',
  moreItems: '외 {count}개',
}
