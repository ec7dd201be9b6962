import type { addService as addTwin, serviceSettings as settingsTwin, urlError as urlErrorTwin } from '../id/services';

export const addService: typeof addTwin = {
  title: 'Add a service',
  subtitle: 'Pick a service, name it, and start using it right away.',
  search: 'Search services…',
  noResults: 'No service called “{query}”. Use a custom service for any website.',
  emptyCategory: 'No services in this category yet. Use a custom service for any website.',
  useCustom: 'Use a custom service',
  configureTitle: 'Set up {name}',
  configureCustomTitle: 'Set up a custom service',
  nameLabel: 'Name in the sidebar',
  namePlaceholder: 'e.g. Work WhatsApp',
  nameHelp: 'Handy when you use several accounts of the same service.',
  urlLabel: 'Address (URL)',
  urlLabelRequired: 'Server address (required)',
  urlLabelCustom: 'Site address (required)',
  urlPlaceholder: 'https://chat.company.example',
  urlHelpCustom: 'Any website you want to open in Halvana.',
  urlHelpSelfHosted: 'Change it if you run your own server.',
  urlHelpTeam: 'Your team’s {name} address, e.g. https://chat.company.example',
  reasonName: 'Enter a name to continue.',
  reasonUrl: 'Enter the server address to continue.',
  reasonUrlCustom: 'Enter the site address to continue.',
  reasonUrlInvalid: 'Fix the address to continue.',
  aiCapable: 'Works with AI',
  aiBasic: 'AI: unread count only',
  aiNotCapable: 'No AI commands yet',
  submit: 'Add',
  submitting: 'Adding…',
  added: '{name} added',
  failed: 'Couldn’t add the service',
  isolationNote:
    'Every service runs isolated with its own sign-in session, so several accounts of the same service can live side by side.',
  customName: 'Custom service',
  toWorkspace: 'Will be added to the {name} workspace',
  categories: {
    all: 'All',
    messaging: 'Messaging',
    social: 'Social',
    email: 'Email',
    work: 'Work',
    business: 'Business & support',
    commerce: 'Online stores',
    ai: 'AI',
    other: 'Other',
  },
  network: {
    label: 'Network',
    followDefault: 'Use default ({name})',
    direct: 'Direct — your real IP is visible',
    defaultMissing: 'default profile not found',
    directHelp: 'No proxy or VPN: sites see this computer’s real IP from the very first page.',
    profileHelp: 'Even the first page loads through {name}, so sites never see your real IP.',
    defaultMissingHelp: 'The default profile wasn’t found. The service won’t open until you choose a network.',
  },
};

export const urlError: typeof urlErrorTwin = {
  empty: 'An address is required.',
  invalid: 'This address isn’t valid.',
  protocol: 'Only http:// or https:// addresses are allowed.',
};

export const serviceSettings: typeof settingsTwin = {
  removed: '{name} removed',
  removedPartly: '{name} was removed, but some of its data is still on this computer',
  removeTitle: 'Remove {name}?',
  removeBody:
    'The service and its sign-in data (cookies, sessions) are deleted from this computer. To use it again, you’ll need to sign in again.',
  removeConfirm: 'Remove',
};
