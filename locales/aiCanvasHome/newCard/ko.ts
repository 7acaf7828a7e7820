/**
 * Korean text for creating a canvas, in short and full forms.
 */
export default {
  short: '+ 새로 만들기',
  label: '+ 새 캔버스',
  failed: '캔버스를 만들지 못했습니다',
}
