let isInstalled = false

/**
 * Page translators and extensions wrap or move nodes that React still holds; its next update would then throw and
 * blank the page. From here on, removing and inserting put up with that. Call it before the first render.
 */
export function installDomMutationGuard(): void {
  if (isInstalled || typeof Node === 'undefined') return
  isInstalled = true
  const removeChild = Reflect.get(Node.prototype, 'removeChild')
  const insertBefore = Reflect.get(Node.prototype, 'insertBefore')

  Node.prototype.removeChild = function <Child extends Node>(this: Node, child: Child): Child {
    const parent = child.parentNode
    if (parent && this.contains(parent)) removeChild.call(parent, child)
    return child
  }

  Node.prototype.insertBefore = function <Child extends Node>(this: Node, node: Child, reference: Node | null): Child {
    let ownChild = reference
    while (ownChild && ownChild.parentNode !== this) ownChild = ownChild.parentNode
    insertBefore.call(this, node, ownChild)
    return node
  }
}
