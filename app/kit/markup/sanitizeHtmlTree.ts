const HTML_NAMESPACE = 'http://www.w3.org/1999/xhtml'

const wordsOf = (text: string) => new Set(text.split(/\s+/))

const ALLOWED_ELEMENTS = wordsOf(`a b blockquote br code del div em h1 h2 h3 h4 h5 h6 hr i li mark ol p pre s small span
  strong sub sup table tbody td tfoot th thead tr u ul`)
/** What these hold is code or a fallback, never text for the reader. */
const DROPPED_WITH_CONTENT = wordsOf(`embed iframe math noembed noframes noscript object script select style svg
  template textarea title`)
const ALLOWED_ATTRIBUTES = wordsOf('colspan href rowspan target title')
const LINK_PROTOCOLS = wordsOf('http: https: mailto:')

/**
 * Turns untrusted markup into nodes that are safe to show. Insert the nodes themselves, with `replaceChildren`: their
 * markup may mean something else when it is parsed a second time.
 */
export function parseSafeMarkup(markup: string): Node[] {
  // A parsed document is inert: it runs no script and loads no picture.
  const { body } = new DOMParser().parseFromString(markup, 'text/html')
  sanitizeHtmlTree(body)
  return [...body.childNodes]
}

/** Cleans everything inside the node, in place. An element that is not allowed loses its tag and keeps its text. */
export function sanitizeHtmlTree(node: Element | DocumentFragment): void {
  for (const element of Array.from(node.children)) {
    // The fields of a form hide its own properties by their names, so nothing is read from a form itself.
    if (element instanceof HTMLFormElement) unwrapForm(element, node)
    else if (DROPPED_WITH_CONTENT.has(element.localName)) element.remove()
    else cleanElement(element)
  }
}

function cleanElement(element: Element): void {
  sanitizeHtmlTree(element)
  if (element.namespaceURI !== HTML_NAMESPACE || !ALLOWED_ELEMENTS.has(element.localName)) {
    element.replaceWith(...element.childNodes)
    return
  }
  for (const { name, value } of Array.from(element.attributes)) {
    if (!ALLOWED_ATTRIBUTES.has(name) || (name === 'href' && !isSafeLink(value))) element.removeAttribute(name)
  }
  if (element.hasAttribute('target')) element.setAttribute('rel', 'noopener noreferrer')
}

function unwrapForm(form: HTMLFormElement, parent: Node): void {
  const range = new Range()
  range.selectNodeContents(form)
  const content = range.extractContents()
  sanitizeHtmlTree(content)
  parent.replaceChild(content, form)
}

/** The address is read as the browser would follow it, which ignores line breaks inside "javascript:". */
function isSafeLink(address: string): boolean {
  try {
    return LINK_PROTOCOLS.has(new URL(address).protocol)
  } catch {
    return false
  }
}
