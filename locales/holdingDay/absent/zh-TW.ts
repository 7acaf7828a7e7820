/**
 * Traditional Chinese texts for such a holding; `{quantity}` comes without a unit.
 */
export default {
  fromShot: '見於上次截圖',
  last: '{quantity} 股，成本 {cost}',
}
