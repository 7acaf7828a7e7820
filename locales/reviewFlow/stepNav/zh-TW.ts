export default {
  stageAria: '步驟',
  stepTooltip: '{label}：{criteria}',
  contribution: '本步驟加入 {count} 檔',
  persisted: '已完成並儲存',
  planAfterPhases: '下一交易日怎麼做',
  completedCount: '已完成 {completed}/{total}',
  completedAria: '已完成 {count} 個步驟',
  holdingsAnalysis: '持股',
  holdingsDone: '持股已複盤',
  holdingsHint: '為每檔持股做出決定，或寫下當日筆記',
}
