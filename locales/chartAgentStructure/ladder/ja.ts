/**
 * Japanese price level texts; summary sets {pivot} and {close} without a space.
 */
export default {
  none: '近くに重要な価格帯はありません',
  summary: '{pivot}{close}。{levels}',
  summaryItem: '{kind}{price}（{sources}）、{pivot}から{distance}。',
}
