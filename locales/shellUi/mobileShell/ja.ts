/**
 * Japanese mobile navigation texts; the two rotation strings are opposites, sideways and upright.
 */
export default {
  tabbarAria: 'メインナビゲーション',
  turnPage: 'チャートを横向きに',
  standUp: '縦向きに戻す',
}
