/**
 * Traditional Chinese texts for places on the boards; `{n}` 3 gives 第3名.
 */
export default {
  title: '名次',
  info: '今日、本週和本月榜單上的名次。',
  infoAria: '名次說明',
  rankN: '第{n}名',
  none: '未上榜',
  days: '{count} 天',
  reasonNoName: '未設定名稱',
  reasonOff: '已退出榜單',
  reasonDrawdown: '回撤過大',
  reasonNone: '沒有成績',
}
