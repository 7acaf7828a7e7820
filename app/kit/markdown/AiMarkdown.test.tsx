import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import '#app/kit/theme/theme.testing.ts'
import { AiMarkdown, type AiMarkdownProps } from './AiMarkdown.tsx'
import { parseMarkdownBlocks } from './parseMarkdownBlocks.ts'
import { renderMarkdownInline } from './renderMarkdownInline.tsx'
import { sanitizeAnswerLink } from './sanitizeAnswerLink.ts'

const cite = (number: number) => <i>{number}</i>
const citeEvidence = (id: string) => <i>{id}</i>

/** The markup of an answer, without what only the look needs. */
async function show(content: string, options?: Partial<AiMarkdownProps>): Promise<string> {
  const { container } = await render(<AiMarkdown content={content} {...options} />)
  return container
    .firstElementChild!.innerHTML.replaceAll(/ class="ks-markdown__(\w+)"/g, ' $1')
    .replaceAll(/ (?:data-lang|start|data-level|data-slot)="([^"]*)"/g, ' $1')
    .replaceAll(/<\/?(?:tbody|thead|table)>| data-align="left"/g, '')
}

test.each([
  { name: 'lines are paragraphs', content: 'One\r\nTwo\n\n  Three', shows: '<p>One</p><p>Two</p><p>  Three</p>' },
  {
    name: 'points with blank lines between them keep their numbers',
    content: '1. Up\n\n2. Down\n\n  - Far\n10) Flat',
    shows: '<ol 1><li>Up</li></ol><ol 2><li>Down</li></ol><ul><li>Far</li></ul><ol 10><li>Flat</li></ol>',
  },
  {
    name: 'lists change their kind, and have one level of items below an item',
    content: '1. a\n2. b\n* c\n   7. d\n      - e',
    shows: '<ol 1><li>a</li><li>b</li></ol><ul><li>c<ul><li>d</li><li>e</li></ul></li></ul>',
  },
  {
    name: 'headings that are glued to other text get their own line, but not inside code and addresses',
    content: 'Trend##Levels\n###Risks\n#### Text\n`a#b` [c#d](http://e.f/#g) http://h.i/#j',
    shows:
      '<p>Trend</p><p heading 2>Levels</p><p heading 3>Risks</p><p>#### Text</p>' +
      '<p><code>a#b</code> c#d (e.f) http://h.i/#j</p>',
  },
  {
    name: 'code stays as written, also without its end',
    content: '```pine\nplot(**close**) // #1\n\n> x',
    shows: '<pre pine><code>plot(**close**) // #1\n\n&gt; x</code></pre>',
  },
  {
    name: 'a table has the columns of its head',
    content: '| a | b |\n|---|:-:|\n| **1** |\n| 1 | 2 | 3 |\n---',
    shows:
      '<div table><tr><th>a</th><th data-align="center">b</th></tr>' +
      '<tr><td><strong>1</strong></td><td data-align="center"></td></tr>' +
      '<tr><td>1</td><td data-align="center">2</td></tr></div><hr>',
  },
  {
    name: 'quotes hold their lines together',
    content: '> a\n>\n> b\n- c',
    shows: '<blockquote><p>a</p><p></p><p>b</p></blockquote><ul><li>c</li></ul>',
  },
  {
    name: 'unfinished markers and markup are text',
    content: '**a `b [c](d) [1](e) <img src=x>',
    shows: '<p>**a `b [c](d) [1](e) &lt;img src=x&gt;</p>',
  },
])('$name', async ({ content, shows }) => {
  expect(await show(content)).toBe(shows)
})

test.each([
  { content: '涨[2]。下一句', shows: '<span joined>涨<i>2</i>。</span>下一句' },
  { content: 'up 🚀[07][8] so', shows: 'up <span joined>🚀<i>7</i></span><span joined><i>8</i></span> so' },
  { content: 'up [ref-a_1], so', shows: 'up<span joined> <i>ref-a_1</i>,</span> so' },
  { content: '[123] [1](x) [ref-a][1', shows: '[123] [1](x) [ref-a][1' },
])('a citation stays on the line of its neighbours: $content', async ({ content, shows }) => {
  expect(await show(content, { cite, citeEvidence })).toBe(`<p>${shows}</p>`)
})

test('a citation without an answer stays as written', async () => {
  expect(await show('up [9].', { cite: () => undefined })).toBe('<p>up [9].</p>')
})

test('a link can be followed only where the caller allows it', async () => {
  const links = vi.fn((address: string) => address.startsWith('https://a.b:81/'))
  expect(await show('[one](https://a.b:81/x?y) [two](http://c.d:82/) [three](http://u@e.f/)', { links })).toBe(
    '<p><a href="https://a.b:81/x?y" target="_blank" rel="noreferrer noopener">one</a> two (c.d:82) ' +
      '[three](http://u@e.f/)</p>',
  )
})

test.each([
  'javascript:alert(1)',
  'http://',
  'http://user@site.com',
  'http://user:word@site.com/',
  'https://site.com\\@other.com',
  'https://site.com/a b',
  'https://site.com/\u0001',
  'https://[site',
])('%j is no address of an answer', (address) => {
  expect(sanitizeAnswerLink(address)).toBeUndefined()
})

test('slots stand for their line', async () => {
  const content = '[[a]]\n[[b]]\n[[toString]]'
  const slots = (id: string) => (id === 'a' ? <b>A</b> : id === 'b' ? null : undefined)
  expect({
    map: await show(content, { slots: { a: 'A', b: undefined } }),
    resolver: await show(content, { slots }),
  }).toEqual({
    map: '<div a>A</div><div b></div><p>[[toString]]</p>',
    resolver: '<div a><b>A</b></div><p>[[toString]]</p>',
  })
})

test.each([
  { text: 'so **far', shows: '<p>so <strong>far</strong></p>' },
  { text: 'so ** ', shows: '<p>so</p>' },
  { text: 'so `far', shows: '<p>so <code>far</code></p>' },
  { text: 'a\n [[blo', shows: '<p>a</p>' },
  { text: 'a [1', shows: '<p>a</p>' },
  { text: '```a', shows: '<pre a><code></code></pre>' },
])('half a marker never shows while the text grows: $text', async ({ text, shows }) => {
  expect(await show(text, { streaming: true, cite, slots: {} })).toBe(shows)
})

test.each(['[', '*', '|', '`', '[a](http://b', '](', '**a*', '#a', '[ref-'])(
  'a line of nothing but %j is read in one pass',
  (part) => {
    const content = part.repeat(200_000 / part.length)
    const startMs = performance.now()
    for (const block of parseMarkdownBlocks(content, { streaming: true, hasCitations: true, slots: {} })) {
      if ('text' in block) renderMarkdownInline(block.text, '', { cite, citeEvidence })
    }
    // It takes half a second. A search through the rest of the text for each bracket would take a minute.
    expect(performance.now() - startMs).toBeLessThan(20_000)
  },
)
