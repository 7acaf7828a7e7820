export default {
  stageAria: '步骤',
  stepTooltip: '{label}：{criteria}',
  contribution: '本步骤加入 {count} 只',
  persisted: '已完成并保存',
  planAfterPhases: '下一交易日怎么做',
  completedCount: '已完成 {completed}/{total}',
  completedAria: '已完成 {count} 个步骤',
  holdingsAnalysis: '持仓',
  holdingsDone: '持仓已复盘',
  holdingsHint: '为每只持仓做出决定，或写下当日笔记',
}
