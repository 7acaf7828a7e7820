/**
 * Korean empty-view texts, with the sign-in hint apart from its label.
 */
export default {
  title: '차트에 대해 질문하기',
  description: '지금 보는 차트를 바탕으로 답하며, 수치마다 출처를 밝힙니다.',
  signIn: '질문하려면 로그인하세요.',
  signInAction: '로그인',
}
