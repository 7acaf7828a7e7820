/**
 * Traditional Chinese badge text, a direct key of `aiCanvasShared` rather than a subgroup.
 */
export default {
  officialBadge: '官方',
}
