// Shows a notification from a service worker and sends back the permission with `shown` or the
// error's message.
self.onmessage = async ({ ports }) => {
  const shown = await self.registration.showNotification('Hello').then(
    () => 'shown',
    (e) => e.message,
  );
  ports[0].postMessage([Notification.permission, shown]);
};
