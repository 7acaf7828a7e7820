/**
 * Korean labels for two dataset tools and two reasons for refusal.
 */
export default {
  toolDiscover: '연구 데이터 찾기',
  toolRead: '연구 데이터 읽기',
  notIntegrated: '아직 사용할 수 없는 데이터셋입니다',
  scopeRestricted: '공개되지 않은 데이터셋입니다',
}
