/**
 * Korean badge text, a direct key of `aiCanvasShared` rather than a subgroup.
 */
export default {
  officialBadge: '공식',
}
