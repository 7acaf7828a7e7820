export default {
  done: '已完成',
  clickToPlace: '点击放置',
  clickFirstPoint: '点击第 1 个点，共 {points} 个',
  clickNextPoint: '点击第 {index} 个点',
  pressAndDrag: '按住并拖动',
  doubleClickToFinish: '双击结束',
  returnToFinish: '回到起点结束',
}
