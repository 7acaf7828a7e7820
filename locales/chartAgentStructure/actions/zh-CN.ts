/**
 * Simplified Chinese action texts; followUpLead ends in a full-width colon.
 */
export default {
  alert: '在 {price} 预警',
  followUp: '继续提问',
  followUpLead: '关于 {name}：',
}
