/**
 * Korean text for an engine that is not loaded yet.
 */
export default {
  notLoaded: '스크립트 엔진을 아직 불러오지 않았습니다.',
}
