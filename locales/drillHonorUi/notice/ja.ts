/**
 * Words the Japanese award notice; join adds no mark after {second}.
 */
export default {
  view: '見る',
  join: '{first}。{second}',
  several: '新しい称号と報酬が{count}件',
  honor: '新しい称号：{name}',
  dialogTitle: '獲得しました',
  dialogHonors: '称号',
  dialogRewards: '報酬',
  close: '閉じる',
}
