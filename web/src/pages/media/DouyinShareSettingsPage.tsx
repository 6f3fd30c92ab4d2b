export { PlaceholderPage as DouyinShareSettingsPage } from '../PlaceholderPage.tsx'
