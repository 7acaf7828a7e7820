/**
 * Korean labels for adding a script and for taking it away.
 */
export default {
  enableScript: '스크립트 추가',
  disableScript: '스크립트 제거',
}
