export default {
  done: '완료',
  clickToPlace: '클릭하여 배치',
  clickFirstPoint: '{points}개 중 첫 번째 점 클릭',
  clickNextPoint: '{index}번째 점 클릭',
}
