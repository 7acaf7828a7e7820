/**
 * Builds Korean data notices from two parts; the base texts leave out the full stop because the
 * templates put it after {base}.
 */
export default {
  basePartial: '일부 데이터가 없습니다',
  baseError: '데이터를 불러오지 못했습니다',
  baseStale: '이전 데이터를 표시하고 있습니다',
  loginExpired: '{base}. 다시 로그인하세요.',
  marketUnavailable: '{base}. 이 시장은 지금 이용할 수 없습니다.',
  serviceRetry: '{base}. 자동으로 다시 시도합니다.',
  partialRetry: '{base}. 자동으로 다시 시도합니다.',
}
