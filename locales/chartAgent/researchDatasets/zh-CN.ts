export default {
  toolDiscover: '读取研究数据目录',
  toolRead: '读取研究数据',
}
