import { Chip } from '../../../ui/status/Chip.tsx'

interface GoalButtonProps {
  achieved: boolean
  disabled: boolean
  onClick: () => void
}

export function GoalButton({ achieved, disabled, onClick }: GoalButtonProps) {
  return (
    <button
      type="button"
      className="flex min-h-6 items-center"
      title={achieved ? '取消目标达成' : '标记目标达成'}
      disabled={disabled}
      onClick={onClick}
    >
      {achieved ? <Chip tone="success">目标达成</Chip> : <Chip>未达成</Chip>}
    </button>
  )
}
