/**
 * Holds the Korean texts for failed market data reads, keeping sign-in, restart and retry advice
 * apart.
 */
export default {
  instrumentIdMissing: '이 종목을 식별하지 못했습니다',
  sessionExpired: '로그인이 만료되었습니다. 다시 로그인하세요.',
  credentialInvalid: '시세 서비스에서 로그인을 확인하지 못했습니다. 다시 로그인하세요.',
  forbidden: '이 계정으로는 해당 시세를 볼 수 없습니다',
  ipcChannelUnavailable: '이 창에서 시세를 읽을 수 없습니다. 프로그램을 다시 시작하세요.',
  ipcChannelFailed: '시세를 읽지 못했습니다. 다시 시도하세요.',
}
