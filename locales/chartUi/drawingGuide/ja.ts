/**
 * Japanese drawing prompts with separate click and tap wording; index 2 gives "2点目をクリック", so
 * {index} counts from one.
 */
export default {
  done: '完了',
  clickToPlace: 'クリックして配置',
  clickFirstPoint: '{points}点のうち最初の点をクリック',
  clickNextPoint: '{index}点目をクリック',
  tapToPlace: 'タップして配置',
  tapFirstPoint: '{points}点のうち最初の点をタップ',
  tapNextPoint: '{index}点目をタップ',
  doubleTapToFinish: 'ダブルタップで終了',
  pressAndDrag: '押したままドラッグ',
  doubleClickToFinish: 'ダブルクリックで終了',
  returnToFinish: '始点に戻ると終了',
}
