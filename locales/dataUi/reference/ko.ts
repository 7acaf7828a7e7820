/**
 * Holds the Korean sector source names and failure texts; only the two full sentences end in a
 * period.
 */
export default {
  sourceIndustry: '업종 섹터',
  sourceConcept: '테마',
  memberSource: '섹터 구성 종목',
  flowSource: '섹터 자금 흐름',
  busy: '서비스가 혼잡합니다',
  unavailable: '데이터를 사용할 수 없습니다',
  connectionFailed: '연결하지 못했습니다',
  checkNetwork: '네트워크를 확인하고 다시 시도하세요.',
  permissionDenied: '접근 권한 없음',
  noPermission: '현재 계정으로는 이 데이터를 볼 수 없습니다.',
}
