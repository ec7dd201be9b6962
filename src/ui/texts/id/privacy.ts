// The privacy section of the settings.
export const privacy = {
  tabs: { privacy: 'Privasi' },
};
