/**
 * Labels the research menu in Japanese, with its volume profile.
 */
export default {
  researchTools: '分析',
  ariaLabel: '分析ツール',
  inUse: '使用中',
  volumeProfileLabel: '価格帯別出来高',
  volumeProfile: '価格ごとの出来高',
}
