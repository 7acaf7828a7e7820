/**
 * Words magnet hints in Korean; 키 after {key} keeps the particle fixed.
 */
export default {
  ctrlHintEnable: '{key} 키를 누르는 동안 강한 자석이 켜집니다',
  ctrlHintDisable: '{key} 키를 누르는 동안 자석이 꺼집니다',
  modeOff: '자석 꺼짐',
  actionLabel: '{mode}({hint})',
}
