export default {
  stageAria: '手順',
  stepTooltip: '{label}：{criteria}',
  contribution: 'この手順から{count}銘柄',
  persisted: '完了して保存済み',
  planAfterPhases: '次の取引日にすること',
  completedCount: '{completed}/{total}完了',
  completedAria: '完了した手順：{count}',
  holdingsAnalysis: '保有銘柄',
  holdingsDone: '保有銘柄は確認済み',
  holdingsHint: '保有銘柄ごとに判断するか、その日のメモを書く',
}
