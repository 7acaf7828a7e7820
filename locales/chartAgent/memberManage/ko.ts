export default {
  undoUnavailable: '이 변경은 여기에서 되돌릴 수 없습니다',
}
