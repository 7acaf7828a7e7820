import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { installDomMutationGuard } from './installDomMutationGuard.ts'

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
  for (const text of Array.from(container.firstChild!.childNodes)) {
    const wrapper = document.createElement('font')
    text.replaceWith(wrapper)
    wrapper.append(text)
  }
  await rerender(<Status isLive />)
  expect(container.textContent).toBe('Live ETH')
})

test('a node of another subtree is left alone, and as a reference means the end', () => {
  const [parent, other] = [document.createElement('p'), document.createElement('p')]
  parent.append('a')
  const stranger = other.appendChild(new Text('x'))
  expect(parent.removeChild(stranger)).toBe(stranger)
  parent.insertBefore(new Text('b'), stranger)
  expect([parent.textContent, other.textContent]).toEqual(['ab', 'x'])
})
