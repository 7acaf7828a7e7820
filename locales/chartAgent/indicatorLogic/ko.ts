export default {
  noParam: '{name} 지표에 {key} 매개변수가 없습니다',
  paramOutOfRange: '{name} 지표의 {param} 항목에 쓸 수 없는 값입니다',
}
