import { documentMarks } from '../../../kit/page/page-basics.ts'

/** The click for which the form was released. */
export interface PersonsClick {
  passedAt?: number
}

export function personsClick(): PersonsClick {
  return (documentMarks<{ __vyrXiaohongshuClick: PersonsClick }>().__vyrXiaohongshuClick ??= {})
}
