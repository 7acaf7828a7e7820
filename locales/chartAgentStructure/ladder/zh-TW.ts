/**
 * Traditional Chinese price level texts; summaryItem names {pivot} before {distance}.
 */
export default {
  none: '附近沒有關鍵價位',
  summary: '{pivot} {close}。{levels}',
  summaryItem: '{kind} {price}（{sources}），距{pivot} {distance}。',
}
