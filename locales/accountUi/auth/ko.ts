/**
 * Korean texts for linking WeChat and a phone number. The unit follows `{seconds}` without a
 * space, so the placeholder stands for the number alone.
 */
export default {
  link: {
    failed: 'WeChat을 연결하지 못했습니다. 다시 시도하세요.',
  },
  bindPhone: {
    title: '휴대전화 번호 연결',
    description: '연결한 번호로 로그인할 수 있습니다. 인증번호는 서비스를 실행 중인 터미널에 표시됩니다.',
    close: '닫기',
    phoneLabel: '휴대전화 번호',
    codeLabel: '인증번호',
    invalidPhone: '중국 본토 휴대전화 번호 또는 국가 번호를 포함한 번호를 입력하세요',
    failed: '연결하지 못했습니다',
    resendIn: '{seconds}초 후 재전송',
    sendCode: '인증번호 받기',
    submit: '연결',
    phoneTaken: '다른 계정에 연결된 번호입니다',
  },
}
