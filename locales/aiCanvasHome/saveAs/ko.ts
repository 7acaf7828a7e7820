export default {
  unsavable: '답변의 이 부분은 저장할 수 없습니다',
}
