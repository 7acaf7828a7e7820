export default {
  unnamed: '제목 없음',
}
