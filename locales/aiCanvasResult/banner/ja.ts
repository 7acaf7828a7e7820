/**
 * Japanese warning that the canvas was changed after this run.
 */
export default {
  stale: 'この実行のあとにキャンバスが変更されています',
}
