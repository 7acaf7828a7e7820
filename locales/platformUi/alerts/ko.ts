/**
 * Korean alert wording. The threshold precedes the condition, as in 100 상향 도달, and the value at
 * the time follows the comma. Exits keep the order's direction: long is 환매수, short is a sale.
 */
export default {
  notifier: {
    title: '시세 알림',
    body: '{name} {threshold} {condition}, 발생 시 {value}',
    bodyOfRule: '{name} · {rule}, 발생 시 {value}',
    condAbove: '상향 도달',
    condBelow: '하향 도달',
    condCross: '교차',
    fill: {
      strategy_entry: { long: '매수 진입', short: '매도 진입' },
      strategy_exit: { long: '환매수로 청산', short: '매도로 청산' },
    },
    desktopDisabled: '설정에서 시스템 알림이 꺼져 있습니다',
    desktopUnsupported: '이 브라우저는 시스템 알림을 지원하지 않습니다',
    desktopPermissionDenied: '알림이 허용되지 않았습니다',
    emailNotSent: '이 서비스는 이메일을 보내지 않습니다',
    webhookUrlEmpty: '웹훅 주소를 입력하세요',
    webhookInvalidUrl: '사용자 이름이 없는 https:// 또는 http:// 주소를 입력하세요',
    webhookPrivateHost: '웹훅에는 로컬이나 사설 주소가 아닌 공개 주소가 필요합니다',
    webhookTimedOut: '수신 측이 제때 응답하지 않았습니다',
    webhookSecretLost: '서명 비밀 키를 읽을 수 없습니다. 다시 입력하세요.',
  },
}
