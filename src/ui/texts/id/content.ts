// What the content area says in place of a service's page.
export const content = {
  aiBusy: 'AI sedang {action} di {name}…',
  aiBusyAction: {
    send: 'mengirim pesan',
    read: 'membaca percakapan',
    other: 'menjalankan perintah',
  },
};
