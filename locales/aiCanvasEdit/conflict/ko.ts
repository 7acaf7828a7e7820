/**
 * Korean text for a canvas version conflict; removed means present only here.
 */
export default {
  title: '다른 곳에서 캔버스가 바뀌었습니다',
  name: '이름이 다릅니다: {name}',
  changed: '내용이 다릅니다: {name}',
  added: '다른 곳에만 있음: {name}',
  removed: '여기에만 있음: {name}',
  useTheirs: '다른 버전 사용',
  useMine: '이 버전 유지',
}
