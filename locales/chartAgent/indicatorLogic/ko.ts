/**
 * Korean indicator and script messages. A fixed noun follows each inserted name, so the particle
 * after it need not depend on the name's last sound.
 */
export default {
  noParam: '{name} 지표에 {key} 매개변수가 없습니다',
  paramOutOfRange: '{name} 지표의 {param} 항목에 쓸 수 없는 값입니다',
  unknownIndicator: '없는 지표입니다',
  notOpen: '차트에 없는 지표입니다',
  openTwice: '차트에 같은 지표가 여러 개 있습니다',
  closeFailed: '지표를 제거하지 못했습니다',
  noParams: '바꿀 내용이 없습니다',
  scriptNotFound: '스크립트가 더 이상 없습니다',
  scriptNotOpen: '차트에 없는 스크립트입니다',
  scriptOpenFailed: '스크립트를 추가하지 못했습니다',
  scriptParams: '스크립트는 스크립트 스튜디오에서 바꿉니다',
}
