/**
 * Korean connection limit wording. The message entry stands without a number, while
 * messageWithLimit needs {limit}; hoursMinutes reads 1시간 30분 for 1 and 30.
 */
export default {
  title: '실시간 연결 수가 한도에 도달했습니다',
  message: '이 창의 실시간 시세가 중지되었습니다. 다른 창을 닫은 뒤 다시 연결하세요.',
  messageWithLimit:
    '동시 연결은 계정당 {limit}개까지여서 이 창의 실시간 시세가 중지되었습니다. 다른 창을 닫은 뒤 다시 연결하세요.',
  client: '클라이언트',
  connected: '연결 시간',
  reconnect: '다시 연결',
  clients: {
    web: '브라우저',
    desktop: '데스크톱',
    mobile: '모바일',
  },
  duration: {
    seconds: '{n}초',
    minutes: '{n}분',
    hoursMinutes: '{h}시간 {m}분',
  },
}
