export default {
  quality: {
    partial: '일부 데이터가 없습니다',
    warming: '데이터를 채우는 중입니다',
    stale: '이전 데이터를 표시합니다',
  },
}
