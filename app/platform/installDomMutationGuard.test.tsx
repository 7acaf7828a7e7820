/*
 * Plays a page translator against real React updates in a browser, then calls the patched DOM
 * methods directly. The first test keeps React's text nodes in the page but inside a `<font>`. The
 * second takes them out and leaves only a `<font>` with new words, so the guard has to link the
 * two through its observer.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { installDomMutationGuard } from './installDomMutationGuard.ts'

// The guard must be in place before a translator acts, because its observer learns of a replaced
// text only from the mutation itself.
installDomMutationGuard()

function Status({ isLive }: { isLive: boolean }) {
  return (
    <p>
      {isLive && <b>Live </b>}
      {'ETH'}
      {!isLive && ' closed'}
    </p>
  )
}

test('React updates a text whose nodes a translator has wrapped', async () => {
  const { container, rerender } = await render(<Status isLive={false} />)
  // `childNodes` is live, so the loop runs over a copy while nodes are being replaced.
  for (const text of Array.from(container.firstChild!.childNodes)) {
    const wrapper = document.createElement('font')
    text.replaceWith(wrapper)
    wrapper.append(text)
  }
  // `<b>` goes in before a text whose parent is now a `<font>`, so the guard climbs to that
  // `<font>` as the reference.
  await rerender(<Status isLive />)
  expect(container.textContent).toBe('Live ETH')
})

/** Replaces the texts of an element by the translator's own, with each of its ways to do so. */
const TRANSLATE = {
  'in one step': (text: ChildNode, font: Element) => text.replaceWith(font),
  'from the front': (text: ChildNode, font: Element) => (text.before(font), text.remove()),
  'from behind': (text: ChildNode, font: Element) => (text.after(font), text.remove()),
}

test.each(Object.entries(TRANSLATE))(
  'React updates texts that a translator has replaced %s',
  async (_name, replace) => {
    function Progress({ day, isOver }: { day: number; isOver?: boolean }) {
      return (
        <p>
          {'Day '}
          {day}
          {!isOver && ' of 20'}
        </p>
      )
    }
    const { container, rerender } = await render(<Progress day={0} />)
    const translate = () => {
      for (const text of [...container.firstChild!.childNodes].filter((node) => node instanceof Text)) {
        const font = document.createElement('font')
        // Capitals tell the translator's words from React's, which shows below that untouched
        // texts keep their translation.
        font.textContent = text.data.toUpperCase()
        replace(text, font)
      }
      return container.textContent
    }
    expect(translate()).toBe('DAY 0 OF 20')
    await rerender(<Progress day={4} />)
    expect(container.textContent).toBe('DAY 4 OF 20')
    // Only the text of `day` is back as a `Text` node. The filter skips the other two, which are
    // still `<font>` elements.
    expect(translate()).toBe('DAY 4 OF 20')
    await rerender(<Progress day={4} isOver />)
    expect(container.textContent).toBe('DAY 4')
  },
)

test('a node of another subtree is left alone, and as a reference means the end', () => {
  const [parent, other] = [document.createElement('p'), document.createElement('p')]
  parent.append('a')
  const stranger = other.appendChild(new Text('x'))
  expect(parent.removeChild(stranger)).toBe(stranger)
  // Climbing from `stranger` ends at null without meeting `parent`, so `b` is appended.
  parent.insertBefore(new Text('b'), stranger)
  expect([parent.textContent, other.textContent]).toEqual(['ab', 'x'])
})
