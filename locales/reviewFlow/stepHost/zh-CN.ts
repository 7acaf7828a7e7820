export default {
  historicalDate: '{date} 的这一步无法查看',
  historicalBody: '这里只能处理最新一天的复盘。该日的大盘、持仓和作战单仍可查看。',
  globalCutoff: '数据截至',
  sourceStatus: '数据源',
  pausedDomains: '暂不显示',
  pausedDomainList: '板块、资讯、观察股',
}
