// Today's page asks a worker before each send. This one only takes its time.
addEventListener('message', ({ data: delayMs, ports: [answer] }) => setTimeout(() => answer?.postMessage(0), delayMs));
