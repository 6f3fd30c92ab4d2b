import '../../styles/index.css'
import { createRoot } from 'react-dom/client'
import { keepFocusInPlace } from '../../ui/focus/keep-focus.ts'
import { applyTheme, readStoredTheme, ThemeProvider } from '../../ui/theme.tsx'
import { GalleryPage } from './GalleryPage.tsx'

// The development server shows this at /gallery.html; builds know only the console's own page.
applyTheme(readStoredTheme())
keepFocusInPlace()
createRoot(document.getElementById('root')!).render(
  <ThemeProvider>
    <GalleryPage />
  </ThemeProvider>,
)
