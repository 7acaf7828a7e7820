let isInstalled = false

/**
 * Page translators and extensions wrap, move or replace nodes that React still holds; its next update would then throw and
 * blank the page, or change a text that nobody sees. From here on, updates put up with that. Call it before the first
 * render.
 */
export function installDomMutationGuard(): void {
  if (isInstalled || typeof Node === 'undefined') return
  isInstalled = true
  const removeChild = Reflect.get(Node.prototype, 'removeChild')
  const insertBefore = Reflect.get(Node.prototype, 'insertBefore')
  const nodeValue = Object.getOwnPropertyDescriptor(Node.prototype, 'nodeValue')!
  const putBack = followTranslator()

  Node.prototype.removeChild = function <Child extends Node>(this: Node, child: Child): Child {
    putBack(child)
    const parent = child.parentNode
    if (parent && this.contains(parent)) removeChild.call(parent, child)
    return child
  }

  Node.prototype.insertBefore = function <Child extends Node>(this: Node, node: Child, reference: Node | null): Child {
    if (reference) putBack(reference)
    let ownChild = reference
    while (ownChild && ownChild.parentNode !== this) ownChild = ownChild.parentNode
    insertBefore.call(this, node, ownChild)
    return node
  }

  Object.defineProperty(Text.prototype, 'nodeValue', {
    ...nodeValue,
    set(this: Text, value: string | null) {
      putBack(this)
      nodeValue.set!.call(this, value)
    },
  })
}

/**
 * A translator takes a text out of the page and puts a `<font>` with its own words in its place. The returned function puts
 * such a text back, and the translator then translates it anew.
 */
function followTranslator(): (node: Node) => void {
  const standIns = new WeakMap<Node, Element>()
  const taken = new WeakSet<Node>()
  const isFree = (node: Node | null): node is Element => node?.nodeName === 'FONT' && !taken.has(node)

  new MutationObserver((records) => {
    for (const { removedNodes, addedNodes, previousSibling, nextSibling } of records) {
      for (const text of removedNodes) {
        if (!(text instanceof Text)) continue
        // Beside it may stand the one of a neighbouring text.
        const standIn = [...addedNodes, previousSibling, nextSibling].find(isFree)
        if (!standIn) continue
        standIns.set(text, standIn)
        taken.add(standIn)
      }
    }
  }).observe(document, { childList: true, subtree: true })

  return (node) => {
    const standIn = standIns.get(node)
    if (!standIn) return
    standIns.delete(node)
    if (!node.parentNode) standIn.replaceWith(node)
  }
}
