/*
 * Prints one line of text samples, each styled through CSS variables whose names are built from
 * the sample's own fields.
 */
import { Section } from '#showcase/kit/layout.tsx'

/**
 * 'title' with 'medium' reads --ks-ds-p-font-size-title and --ks-ds-p-font-weight-medium. The size
 * is also the React key, so no two samples may share one.
 */
const SAMPLES = [
  { size: 'display', weight: 'bold', text: '3611.60' },
  { size: 'heading', weight: 'bold', text: 'Heading 标题' },
  { size: 'title', weight: 'medium', text: 'Title 見出し' },
  { size: 'body', weight: 'regular', text: 'Body 正文 본문' },
  { size: 'caption', weight: 'regular', text: 'Caption 说明' },
]

export function Type() {
  return (
    <Section title="Type">
      <p className="kit-type">
        {SAMPLES.map(({ size, weight, text }) => (
          <span
            key={size}
            style={{ fontSize: `var(--ks-ds-p-font-size-${size})`, fontWeight: `var(--ks-ds-p-font-weight-${weight})` }}
          >
            {text}
          </span>
        ))}
      </p>
    </Section>
  )
}
