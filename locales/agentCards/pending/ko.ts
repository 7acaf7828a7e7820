/**
 * Korean notice of actions awaiting confirmation; the counter 개 fits one or many.
 */
export default {
  count: '확인 대기 중인 작업 {count}개',
  view: '보기',
}
