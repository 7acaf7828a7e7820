/*
 * Turns the markdown of an answer into React elements. The parser cuts the whole text into blocks,
 * and a memoised component draws each block by its kind, passing the strings inside it through one
 * function for inline markup. While the text grows, parsing starts afresh at each step, but a
 * block equal to the one already shown is not drawn again. The comparison at the end of `Block`
 * decides that, so it has to cover whatever a block's output depends on.
 */
import { memo, type ReactNode } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { parseMarkdownBlocks, type ListItem, type MarkdownBlock, type MarkdownSlots } from './parseMarkdownBlocks.ts'
import { renderMarkdownInline, type InlineOptions } from './renderMarkdownInline.tsx'
import './AiMarkdown.css'

export interface MarkdownOptions extends InlineOptions {
  /**
   * Used for parsing only. What a slot resolves to travels inside its block, so a new resolver
   * redraws just the blocks whose parsed result differs.
   */
  slots?: MarkdownSlots
  streaming?: boolean
}

export interface AiMarkdownProps extends MarkdownOptions {
  content: string
  className?: string
}

/**
 * An answer of the agent, written in a small part of markdown. While the text grows, pass `streaming`, and keep the
 * callbacks the same from one render to the next: a line is only rendered again when it or a callback has changed.
 */
export const AiMarkdown = memo(function AiMarkdown({ content, className, ...options }: AiMarkdownProps) {
  return <div className={classNames('ks-markdown', className)}>{renderMarkdownBlocks(content, options)}</div>
})

export function renderMarkdownBlocks(
  content: string,
  { slots, streaming, ...inline }: MarkdownOptions = {},
): ReactNode[] {
  // Only `cite` decides whether numbered citations are expected. With it, the repair of a
  // streaming last line hides a beginning such as "[1" until the bracket closes; without it, those
  // characters are shown as text.
  const blocks = parseMarkdownBlocks(content, { slots, streaming, hasCitations: inline.cite !== undefined })
  // A block keeps its key while the text before it stays the same.
  return blocks.map((block, index) => <Block key={block.kind + index} block={block} {...inline} />)
}

interface BlockProps extends InlineOptions {
  /**
   * Each parse makes new objects, so identity tells nothing here and blocks are compared by value.
   * A slot is the exception: its content is a React node, which is compared by identity.
   */
  block: MarkdownBlock
}

/** An answer grows at its end, so at each step all blocks but the last are the same as before. */
const Block = memo(
  function Block({ block, ...options }: BlockProps) {
    // An empty key prefix is enough, because each result is an array child of its own. A key such
    // as "b0" therefore never meets the same key from another line.
    const line = (text: string) => renderMarkdownInline(text, '', options)
    switch (block.kind) {
      case 'paragraph':
        return <p>{line(block.text)}</p>
      case 'heading':
        return (
          <p className="ks-markdown__heading" data-level={block.level}>
            {line(block.text)}
          </p>
        )
      case 'list':
        return renderList(block.items, block.firstNumber, line)
      case 'quote':
        return (
          <blockquote>
            {block.lines.map((text, index) => (
              <p key={index}>{line(text)}</p>
            ))}
          </blockquote>
        )
      case 'table':
        return renderTable(block, line)
      case 'code':
        return (
          <pre ref={letKeysScroll} data-lang={block.language}>
            <code>{block.text}</code>
          </pre>
        )
      case 'slot':
        return <div data-slot={block.slotId}>{block.content}</div>
      case 'rule':
        return <hr />
    }
  },
  ({ block: shown, ...options }, { block: next, ...nextOptions }) =>
    isSameSet(options, nextOptions) &&
    (shown.kind === 'slot'
      ? next.kind === 'slot' && shown.slotId === next.slotId && shown.content === next.content
      : isSameJson(shown, next)),
)

/**
 * A field added to `InlineOptions` must be compared here too, or blocks already on screen keep
 * their old output when only that field changes.
 */
function isSameSet(one: InlineOptions, other: InlineOptions): boolean {
  return one.cite === other.cite && one.citeEvidence === other.citeEvidence && one.links === other.links
}

type RenderLine = (text: string) => ReactNode

function renderList(items: readonly ListItem[], firstNumber: number | undefined, line: RenderLine): ReactNode {
  const rows = items.map(({ text, subItems }, index) => (
    <li key={index}>
      {line(text)}
      {subItems.length > 0 && (
        <ul>
          {subItems.map((subItem, subIndex) => (
            <li key={subIndex}>{line(subItem)}</li>
          ))}
        </ul>
      )}
    </li>
  ))
  // Only the first number of a list is kept. Items written "3." and "7." are shown as 3 and 4,
  // because the browser counts on from `start`.
  return firstNumber === undefined ? <ul>{rows}</ul> : <ol start={firstNumber}>{rows}</ol>
}

/**
 * The header sets the number of columns. Under three headings, a row of two cells gets an empty
 * third one, and a row of four loses its last.
 */
function renderTable(
  { header, rows, alignments }: Extract<MarkdownBlock, { kind: 'table' }>,
  line: RenderLine,
): ReactNode {
  return (
    <div className="ks-markdown__table" ref={letKeysScroll}>
      <table>
        <thead>
          <tr>
            {header.map((cell, column) => (
              <th key={column} data-align={alignments[column]}>
                {line(cell)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((cells, row) => (
            <tr key={row}>
              {header.map((_, column) => (
                <td key={column} data-align={alignments[column]}>
                  {line(cells[column] ?? '')}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
