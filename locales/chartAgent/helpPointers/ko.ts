/**
 * Korean pointer labels; double-quoted because the text contains single quotes.
 */
export default {
  label: '위치 보기',
  show: "'{name}' 위치 보기",
}
