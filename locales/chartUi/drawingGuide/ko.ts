/**
 * Korean drawing prompts with separate click and tap wording; points 3 gives "3개 중 첫 번째 점 클릭".
 */
export default {
  done: '완료',
  clickToPlace: '클릭하여 배치',
  clickFirstPoint: '{points}개 중 첫 번째 점 클릭',
  clickNextPoint: '{index}번째 점 클릭',
  tapToPlace: '탭하여 배치',
  tapFirstPoint: '{points}개 중 첫 번째 점 탭',
  tapNextPoint: '{index}번째 점 탭',
  doubleTapToFinish: '두 번 탭하여 완료',
  pressAndDrag: '누른 채 드래그',
  doubleClickToFinish: '더블클릭하여 완료',
  returnToFinish: '시작점으로 돌아가 완료',
}
