/**
 * English Markdown pieces for parameter help; header and divider must keep equal column counts,
 * here four.
 */
export default {
  paramTableHeader: '| Parameter | Type | Default | Meaning |',
  paramTableDivider: '|:--|:--|:--|:--|',
  returns: 'Returns: {returns}',
  paramType: 'Type: {type}',
  paramDefault: 'Default: {default}',
}
