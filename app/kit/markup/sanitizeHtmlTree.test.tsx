/*
 * Checks what `parseSafeMarkup` leaves of markup with scripts, event handlers and forms, by
 * serialising the resulting nodes.
 */
import { expect, test } from 'vitest'
import { parseSafeMarkup } from './sanitizeHtmlTree.ts'

// In the second row, "&#10;" becomes a line break that URL parsing drops, leaving a script
// address. "/c" has no base to resolve against, so it fails to parse and loses its `href` too.
test.each([
  [
    '<a href="https://example.com/" target="_blank" onclick="run()" style="color:red">go</a>',
    '<a href="https://example.com/" target="_blank" rel="noopener noreferrer">go</a>',
  ],
  [
    '<a href="java&#10;script:run()">a</a><a href="data:text/html,x">b</a><a href="/c">c</a>',
    '<a>a</a><a>b</a><a>c</a>',
  ],
  ['<p>a<blink><b onmouseover="run()">b</b><img src=x onerror="run()"></blink></p>', '<p>a<b>b</b></p>'],
  ['a<svg><script>run()</script></svg><math><mi>x</mi></math><template><script>run()</script></template>', 'a'],
  ['a<noscript><p title="</noscript><img src=x onerror=run()>"></p></noscript>', 'a'],
  [
    '<form><input name="children"><input name="childNodes"><input name="remove"><b onclick="run()">a</b></form>',
    '<b>a</b>',
  ],
])('%s is shown as %s', (markup, shown) => {
  const holder = document.createElement('div')
  holder.replaceChildren(...parseSafeMarkup(markup))
  expect(holder.innerHTML).toBe(shown)
})
