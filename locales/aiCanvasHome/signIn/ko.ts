/**
 * Korean sign-in prompt, explaining that canvases and results live in the account.
 */
export default {
  title: '로그인하면 캔버스를 쓸 수 있습니다',
  hint: '캔버스와 실행 결과는 계정에 저장됩니다.',
}
