/**
 * Korean price level texts; summaryItem names {pivot} before the distance.
 */
export default {
  none: '근처에 주요 가격이 없습니다',
  summary: '{pivot} {close}. {levels}',
  summaryItem: '{kind} {price} ({sources}), {pivot} 대비 {distance}.',
}
