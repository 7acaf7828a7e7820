export default {
  done: '已完成',
  clickToPlace: '点击放置',
  clickFirstPoint: '点击第 1 个点，共 {points} 个',
  clickNextPoint: '点击第 {index} 个点',
}
