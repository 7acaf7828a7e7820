/**
 * Korean texts for the profile text; exactly `{max}` characters are still allowed.
 */
export default {
  label: '소개',
  count: '{n}/{max}자',
  errLength: '{max}자 이하로 입력하세요.',
  errContact: '연락처나 링크는 쓸 수 없습니다.',
  unsaved: '아직 저장하지 않은 자기소개',
}
