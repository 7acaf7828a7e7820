/**
 * Traditional Chinese action texts; followUpLead ends in a full-width colon.
 */
export default {
  alert: '在 {price} 警示',
  followUp: '繼續提問',
  followUpLead: '關於 {name}：',
}
