import { Button } from '../../../ui/controls/Button.tsx'
import type { Resource } from '../../../ui/hooks/use-resource.ts'

interface CreateButtonProps {
  list: Pick<Resource<unknown>, 'data' | 'error' | 'reload'>
  locked: boolean
  onClick: () => void
  children: string
}

/** Opens the form of a new account, once the list can tell whether one has been made. */
export function CreateButton({ list, locked, onClick, children }: CreateButtonProps) {
  return (
    <>
      {list.error && (
        <Button icon="refresh-cw" onClick={list.reload}>
          重新读取
        </Button>
      )}
      <Button kind="primary" icon="plus" disabled={locked || !list.data} onClick={onClick}>
        {children}
      </Button>
    </>
  )
}
