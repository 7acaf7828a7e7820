/**
 * English badge text, placed directly in `aiCanvasShared` beside its `error`, `rerun` and `run`
 * groups.
 */
export default {
  officialBadge: 'Official',
}
