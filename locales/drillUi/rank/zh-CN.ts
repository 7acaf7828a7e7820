/**
 * Simplified Chinese texts for places on the boards; `{n}` 3 gives 第3名.
 */
export default {
  title: '名次',
  info: '今日、本周和本月榜单上的名次。',
  infoAria: '名次说明',
  rankN: '第{n}名',
  none: '未上榜',
  days: '{count} 天',
  reasonNoName: '未设置名称',
  reasonOff: '已退出榜单',
  reasonDrawdown: '回撤过大',
  reasonNone: '没有成绩',
}
