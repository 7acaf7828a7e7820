export default {
  alert: '{price} 알림',
  followUp: '이어서 질문',
}
