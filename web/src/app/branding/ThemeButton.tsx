import { Button } from '../../ui/controls/Button.tsx'
import { useTheme } from '../../ui/theme.tsx'

interface ThemeButtonProps {
  /** Names the theme by its first word only. */
  short?: boolean
  className: string
}

/** Changes the theme on pages without a sidebar. */
export function ThemeButton({ short = false, className }: ThemeButtonProps) {
  const { theme, toggleTheme } = useTheme()
  const next = theme === 'dark' ? '浅色' : '深色'
  return (
    <Button
      kind="quiet"
      className={className}
      icon={theme === 'dark' ? 'theme-sun' : 'theme-moon'}
      aria-label={`切换${next}模式`}
      onClick={toggleTheme}
    >
      {short ? next : `${next}模式`}
    </Button>
  )
}
