/**
 * Korean layout texts, where 이 부분 limits the failure to a single part.
 */
export default {
  paneFailed: '이 부분을 표시하지 못했습니다',
  drawingToolbarAria: '드로잉 도구',
}
