/**
 * Words the Simplified Chinese award notice; join separates parts with ；.
 */
export default {
  view: '查看',
  join: '{first}；{second}',
  several: '获得 {count} 项新荣誉或奖励',
  honor: '新荣誉：{name}',
  dialogTitle: '你的新荣誉',
  dialogHonors: '荣誉',
  dialogRewards: '奖励',
  close: '关闭',
}
