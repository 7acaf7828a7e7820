/*
 * Builds the list of help videos in the caller's language from a fixed table, joining each row
 * with its film's URLs and its entry in `TEACH_FILMS`.
 */
import {
  filmPosterUrl,
  filmUrl,
  TEACH_FILMS,
  type ListedFilm,
  type TeachVideoItem,
  type TeachVideoType,
} from '#packages/core/wire/teachVideos.ts'
import { text, type Language, type Texts } from './api/languages.ts'

interface VideoRow {
  film: ListedFilm
  type: TeachVideoType
  title: Texts
}

/**
 * The order matters: `sortOrder` is the position plus one, so the first row gets 1, and a row put
 * in between renumbers those after it.
 */
const VIDEOS: readonly VideoRow[] = [
  {
    film: 'learning-indicators',
    type: 'novice',
    title: text('给图表加指标', '為圖表加上指標', 'Add indicators', 'インジケーターを追加', '지표 추가하기'),
  },
  {
    film: 'learning-stock-picker',
    type: 'novice',
    title: text('如何选股', '如何選股', 'Choose a stock', '銘柄を選ぶ', '종목 고르기'),
  },
  {
    film: 'learning-replay',
    type: 'professional',
    title: text('回放过去的行情', '回放過去的行情', 'Replay the past', '過去をリプレイ', '과거 리플레이'),
  },
]

export function listHelpVideos(language: Language): TeachVideoItem[] {
  return VIDEOS.map(({ film, type, title }, index) => ({
    id: film,
    title: title[language],
    type,
    videoUrl: filmUrl(film),
    coverUrl: filmPosterUrl(film),
    fileName: `${film}.mp4`,
    contentType: 'video/mp4',
    ...TEACH_FILMS[film],
    sortOrder: index + 1,
    createdAt: '',
    updatedAt: '',
  }))
}
