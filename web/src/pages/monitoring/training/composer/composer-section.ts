import type { Dispatch, SetStateAction } from 'react'
import type { TrainingForm } from '../training-form.ts'
import type { Training } from '../use-training.ts'

/** What every section of the task's form is given. */
export interface ComposerSectionProps {
  training: Training
  form: TrainingForm
  setForm: Dispatch<SetStateAction<TrainingForm>>
}
