/**
 * Simplified Chinese texts for such a holding; `{quantity}` comes without a unit.
 */
export default {
  fromShot: '见于上次截图',
  last: '{quantity} 股，成本 {cost}',
}
