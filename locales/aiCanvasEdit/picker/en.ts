/**
 * English block picker text; between or end must read naturally as {where}.
 */
export default {
  lead: 'Add a block {where}',
  between: 'between {a} and {b}',
  end: 'at the end',
  promptFull: '{n} questions at most',
}
