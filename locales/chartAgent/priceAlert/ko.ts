/**
 * Korean texts for setting a price alert and deleting it after a warning; channel and frequency
 * are keyed by option code.
 */
export default {
  aria: '새 시세 알림',
  summary: '{title} 시세 알림: {condition}',
  confirm: '알림 설정',
  undo: '이 시세 알림을 삭제합니다',
  undoWarning: '시세 알림을 삭제하면 더 이상 알리지 않습니다.',
  confirmUndo: '삭제',
  keep: '유지',
  channels: '알림 방식: {channels}',
  channel: {
    page: '앱',
    email: '이메일',
    wechat: '위챗',
    webhook: '웹훅',
  },
  frequency: {
    once: '한 번',
    every_time: '매번',
  },
}
