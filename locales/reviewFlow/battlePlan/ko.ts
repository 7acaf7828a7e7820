/**
 * Korean texts for saving the trading plan as a picture; the counter joins {count} directly, so 4
 * stocks read "계획 4개".
 */
export default {
  exportPoster: '이미지로 저장',
  exportFailed: '이미지를 만들지 못했습니다. 다시 시도하세요.',
  posterBrandSub: '매매 계획',
  posterMarketCap: '시장 분위기',
  posterScoreCap: '분위기 점수',
  posterMainlineMeta: '선택한 종목의 업종',
  posterWatchTitle: '관심 종목',
  posterWatchMeta: '계획 {count}개',
  posterFollowCta: '오늘을 복기하고 내일을 계획하세요',
  posterFollowSub: 'Kestrune 일일 복기로 작성',
  posterSiteLabel: '웹사이트',
  disclaimer: '개인적인 계획이며 투자 조언이 아닙니다.',
}
