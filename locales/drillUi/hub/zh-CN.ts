/**
 * Simplified Chinese tab names of the training hub, with the group's label.
 */
export default {
  tabsAria: '训练',
  mine: '我的',
  board: '排行榜',
}
