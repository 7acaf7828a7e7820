/**
 * Korean texts for rounds kept on this device, the newest `{max}` of them.
 */
export default {
  title: '이 기기의 기록',
  running: '진행 중인 문제',
  count: '{n}',
  note: '이 기기에만 있는 라운드입니다. 최근 {max}개를 보관합니다.',
}
