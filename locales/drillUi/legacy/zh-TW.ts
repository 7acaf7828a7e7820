export default {
  title: '本機紀錄',
  count: '{n}',
  note: '未登入時的回合，保留最近 {max} 筆。',
}
