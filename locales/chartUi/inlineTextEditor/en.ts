/**
 * English texts for editing a drawing's text; {shortcut} names the saving keys.
 */
export default {
  aria: 'Text of the drawing',
  hint: '{shortcut} saves · Esc cancels',
}
