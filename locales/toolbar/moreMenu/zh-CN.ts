/**
 * Labels the research menu in Simplified Chinese, with volume profile.
 */
export default {
  researchTools: '研究',
  ariaLabel: '研究工具',
  inUse: '使用中',
  volumeProfileLabel: '成交量分布',
  volumeProfile: '各价位的成交量',
}
