import '../../styles/index.css'
import { createRoot } from 'react-dom/client'
import { applyTheme, readStoredTheme, ThemeProvider } from '../theme.tsx'
import { GalleryPage } from './GalleryPage.tsx'

// The development server shows this at /gallery.html; builds know only the console's own page.
applyTheme(readStoredTheme())
createRoot(document.getElementById('root')!).render(
  <ThemeProvider>
    <GalleryPage />
  </ThemeProvider>,
)
