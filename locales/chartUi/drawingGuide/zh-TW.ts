/**
 * Traditional Chinese drawing prompts; 點選 serves the mouse, 輕觸 touch, and points 3 reads "共 3 個".
 */
export default {
  done: '已完成',
  clickToPlace: '點選放置',
  clickFirstPoint: '點選第 1 個點，共 {points} 個',
  clickNextPoint: '點選第 {index} 個點',
  tapToPlace: '輕觸放置',
  tapFirstPoint: '輕觸第 1 個點，共 {points} 個',
  tapNextPoint: '輕觸第 {index} 個點',
  doubleTapToFinish: '輕觸兩下結束',
  pressAndDrag: '按住並拖曳',
  doubleClickToFinish: '按兩下結束',
  returnToFinish: '回到起點結束',
}
