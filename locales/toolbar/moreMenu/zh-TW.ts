/**
 * Labels the research menu in Traditional Chinese, with volume profile.
 */
export default {
  researchTools: '研究',
  ariaLabel: '研究工具',
  inUse: '使用中',
  volumeProfileLabel: '分價量圖',
  volumeProfile: '各價位的成交量',
}
