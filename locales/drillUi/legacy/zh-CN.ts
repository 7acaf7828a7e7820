export default {
  title: '本机记录',
  count: '{n}',
  note: '未登录时的回合，保留最近 {max} 条。',
}
