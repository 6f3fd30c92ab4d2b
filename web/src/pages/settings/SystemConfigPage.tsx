export { PlaceholderPage as SystemConfigPage } from '../PlaceholderPage.tsx'
