// The drawings of all lessons, each as wide as `?width=` says. The query also takes the settings of the kit's page, such
// as `?theme=eye-light&lang=ja`, and `still=1` for drawings without motion.
import { createRoot } from 'react-dom/client'
import { ensureLearningCenterCatalog, t } from '#app/i18n/i18n.ts'
import type { Locale } from '#app/i18n/locale.ts'
import { loadUiFont } from '#app/kit/theme/loadUiFont.ts'
import { LessonIllustration } from '#features/education/lessons/figure/LessonIllustration.tsx'
import { buildLessonCatalog } from '#features/education/lessons/lessonCatalog.ts'
import { followSettings, useSettings } from '#showcase/kit/settings.ts'
import './lessons.css'

const query = new URLSearchParams(location.search)
const animate = query.get('still') !== '1'

await Promise.all([followSettings(), loadUiFont()])
await ensureLearningCenterCatalog(useSettings.getState().lang as Locale)

createRoot(document.getElementById('root')!).render(
  <main style={{ gridTemplateColumns: `repeat(auto-fill, ${query.get('width') ?? 296}px)` }}>
    {buildLessonCatalog(t).map(({ id, title, Diagram }) => (
      <section key={id} id={id}>
        <h2>{title}</h2>
        {Diagram ? (
          <Diagram role="img" aria-label={title} animate={animate} />
        ) : (
          <LessonIllustration lessonId={id} title={title} animate={animate} />
        )}
      </section>
    ))}
  </main>,
)
