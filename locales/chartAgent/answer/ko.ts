/**
 * Korean labels around an answer, its price levels and its sources. `markDisclaimer` says marks
 * are notes, not advice, and a translation must keep that meaning.
 */
export default {
  basis: '근거',
  keyLevels: '주요 가격대',
  markDisclaimer: '표시는 차트 위의 메모이며 조언이 아닙니다.',
  marked: '표시됨',
  undoMark: '표시 취소',
  markOnChart: '차트에 표시',
  locateLevel: '차트에서 보기',
  levelNotOnChart: '현재 차트에 이 가격대가 없습니다',
  pivot: {
    current: '최근 종가',
  },
  level: {
    support: '지지선',
    resistance: '저항선',
    other: '기타',
  },
  levelSource: {
    inference: '추정',
  },
  citation: '출처 {number}',
  sources: '출처',
  risks: '위험',
  expandMore: '{count}개 더 보기',
  collapse: '접기',
}
