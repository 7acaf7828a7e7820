/**
 * Traditional Chinese refusals; the ten-ticket limit is written into the text.
 */
export default {
  targetChanged: '回答之後目標已有變化，因此未作任何變更。請重新提問。',
  alertLimit: '警示數量已達上限。請先刪除一則。',
  ticketLimit: 'Agent 每天最多提交十個工單，請自行在「支援」中填寫。',
}
