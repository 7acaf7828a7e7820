/**
 * Korean tab names; the alerts label specifies price alerts.
 */
export default {
  appearance: '모양',
  language: '언어',
  chart: '차트',
  drawing: '드로잉',
  alerts: '시세 알림',
  shortcuts: '단축키',
  review: '복기',
}
