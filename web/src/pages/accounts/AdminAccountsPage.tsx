export {
  PlaceholderPage as UserManagementPage,
  PlaceholderPage as PartnerManagementPage,
} from '../PlaceholderPage.tsx'
