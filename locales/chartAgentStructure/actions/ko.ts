/**
 * Korean action texts; followUpLead ends in a space, ready for further text.
 */
export default {
  alert: '{price} 알림',
  followUp: '이어서 질문',
  followUpLead: '{name}에 대해: ',
}
