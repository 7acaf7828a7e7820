/**
 * Korean names for the app's areas; the workspace is 작업 공간.
 */
export default {
  accountCenter: '계정',
  workspace: '작업 공간',
  training: '트레이닝',
}
