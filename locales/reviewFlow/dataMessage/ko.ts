export default {
  basePartial: '일부 데이터가 없습니다',
}
