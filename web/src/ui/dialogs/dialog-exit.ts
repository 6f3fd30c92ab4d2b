import { createContext } from 'react'

interface DialogExit {
  /** As the dialog was given it. A button of its foot that was given the same leaves the dialog too. */
  onClose: () => void
  leave: () => void
}

/** There as long as the work of the dialog around it has kept its user waiting for too long. */
export const DialogExitContext = createContext<DialogExit | undefined>(undefined)

/** Told to a dialog when its user leaves it without waiting any longer for what runs in it. */
export const DIALOG_LEFT = 'vyr-dialog-left'
