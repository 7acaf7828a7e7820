/**
 * Simplified Chinese refusals; the ten-ticket limit is written into the text.
 */
export default {
  targetChanged: '回答之后目标已有变化，因此未作任何更改。请重新提问。',
  alertLimit: '预警数量已达上限。请先删除一条。',
  ticketLimit: 'Agent 每天最多提交十个工单，请自行在「支持」中填写。',
}
