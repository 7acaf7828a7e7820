/**
 * Traditional Chinese tab names of the training hub, with the group's label.
 */
export default {
  tabsAria: '訓練',
  mine: '我的',
  board: '排行榜',
}
