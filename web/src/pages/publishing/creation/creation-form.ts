import type {
  BatchCadence,
  CtripPublication,
  DouyinMusic,
  ImagePolicy,
} from '../../../contracts/publishing/creation-options.ts'
import type { PublishTaskRecord } from '../../../contracts/publishing/publishing-task.ts'
import { beijingFields } from '../../../domain/time/beijing-time.ts'
import type { SohuDeclaration } from '../../../domain/publishing-options.ts'
import { HOUR_MS } from '../../../domain/time/durations.ts'
import type { CreateBody } from './pending-request.ts'

export type CreationMode = 'queue' | 'scheduled'

/** A Xiaohongshu task that came to nothing is made anew, with another title. */
export interface TitleReset {
  task: PublishTaskRecord
}

type ByArticle<T> = Readonly<Partial<Record<string, T>>>

/** What the user has entered. It outlasts the dialog. */
export interface CreationForm {
  accountIds: string[]
  declareAI: boolean
  imagePolicy: ImagePolicy
  ctrip: ByArticle<CtripPublication>
  sohu: ByArticle<SohuDeclaration>
  music: DouyinMusic
  /** Without an entry the article keeps its own title on Xiaohongshu. */
  titles: ByArticle<string>
  /** In Beijing. */
  date: string
  time: string
  batched: boolean
  cadence: BatchCadence
}

/** What each section of the form is given. */
export interface FormProps {
  form: CreationForm
  change: (change: Partial<CreationForm>) => void
}

export function emptyForm(): CreationForm {
  const { day, clock } = beijingFields(new Date(Date.now() + HOUR_MS).toISOString())
  return {
    accountIds: [],
    declareAI: false,
    imagePolicy: 'require-images',
    ctrip: {},
    sohu: {},
    music: { mode: 'none' },
    titles: {},
    date: day,
    time: clock,
    batched: false,
    cadence: { everyDays: 1, articlesPerRound: 1 },
  }
}

/** The form that a request was made from. */
export function formOfBody(body: CreateBody): CreationForm {
  const empty = emptyForm()
  const { ctripPublications = [], sohuDeclarations = [], platformTitles = [] } = body
  return {
    accountIds: body.platformAccounts,
    declareAI: body.declareAI,
    imagePolicy: body.imagePolicy ?? empty.imagePolicy,
    ctrip: Object.fromEntries(ctripPublications.map((entry) => [entry.articleId, entry])),
    sohu: Object.fromEntries(sohuDeclarations.map((entry) => [entry.articleId, entry.declaration])),
    music: body.douyinMusic ?? empty.music,
    titles: Object.fromEntries(platformTitles.map((entry) => [entry.articleId, entry.title])),
    date: body.date ?? empty.date,
    time: body.time ?? empty.time,
    batched: body.cadence !== undefined,
    cadence: body.cadence ?? empty.cadence,
  }
}
