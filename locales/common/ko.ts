/**
 * Holds Korean wording for general buttons, notices and color entry. colorPicker keeps its leading
 * space because a name precedes it.
 */
export default {
  close: '닫기',
  cancel: '취소',
  confirm: '확인',
  loading: '불러오는 중…',
  retry: '다시 시도',
  informationalOnly: '정보 제공 목적이며 투자 권유가 아닙니다.',
  automaticColor: '테마에 맞춤',
  customColor: '사용자 지정 색상',
  colorPicker: ' 색상 선택기',
  hexValue: '16진수 값',
  hexFormatError: '#f23645 형식으로 입력하세요',
  back: '뒤로',
}
