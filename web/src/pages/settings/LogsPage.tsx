export { PlaceholderPage as LogsPage } from '../PlaceholderPage.tsx'
