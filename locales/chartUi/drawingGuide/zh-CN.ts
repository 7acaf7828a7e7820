/**
 * Simplified Chinese drawing prompts; 点击 serves the mouse, 轻点 touch, and points 3 reads "共 3 个".
 */
export default {
  done: '已完成',
  clickToPlace: '点击放置',
  clickFirstPoint: '点击第 1 个点，共 {points} 个',
  clickNextPoint: '点击第 {index} 个点',
  tapToPlace: '轻点放置',
  tapFirstPoint: '轻点第 1 个点，共 {points} 个',
  tapNextPoint: '轻点第 {index} 个点',
  doubleTapToFinish: '轻点两下结束',
  pressAndDrag: '按住并拖动',
  doubleClickToFinish: '双击结束',
  returnToFinish: '回到起点结束',
}
