export default {
  title: '请更新应用以继续使用 Agent',
}
