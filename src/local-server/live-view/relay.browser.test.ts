// The relay between two connections of the real browser that may take no other way.
import { expect, onTestFinished, test } from 'vitest';
import { launchPlainBrowser } from '../../testing/desk/plain-browser';
import { openRelay } from './relay';

const MEGABYTE = 1_048_576;

test('two connections of a browser exchange a megabyte each way', async () => {
  const relay = await openRelay();
  onTestFinished(relay.close);
  const browser = await launchPlainBrowser();
  onTestFinished(() => browser.close());
  const page = await browser.newPage();

  // This function runs inside the page and cannot see the variables of the test. The login and the
  // size are therefore handed over as its argument.
  const outcome = await page.evaluate(
    async ({ iceServer, size }) => {
      // With the policy 'relay' the browser offers no direct addresses, so whatever arrives has
      // passed through the relay.
      const settings: RTCConfiguration = { iceServers: [iceServer], iceTransportPolicy: 'relay' };
      const [here, there] = [new RTCPeerConnection(settings), new RTCPeerConnection(settings)];
      here.onicecandidate = ({ candidate }) => there.addIceCandidate(candidate ?? undefined);
      there.onicecandidate = ({ candidate }) => here.addIceCandidate(candidate ?? undefined);

      /** Sends its own megabyte, and answers how much came. */
      const exchange = (channel: RTCDataChannel) =>
        new Promise<number>((done) => {
          let count = 0;
          channel.binaryType = 'arraybuffer';
          channel.onmessage = ({ data }) => {
            count += data.byteLength;
            if (count >= size) done(count);
          };
          const sendAll = () => {
            // 64 pieces of 16,384 bytes make exactly 1,048,576, which is why the outcome can be
            // compared with the exact size.
            for (let sent = 0; sent < size; sent += 16_384) channel.send(new Uint8Array(16_384));
          };
          // The side that made the channel has to wait for it to open; the side that receives it
          // may find it open already and would then wait in vain for the event.
          if (channel.readyState === 'open') sendAll();
          else channel.onopen = sendAll;
        });
      const answered = new Promise<number>((done) => {
        there.ondatachannel = ({ channel }) => done(exchange(channel));
      });
      // The channel must exist before the offer is made, or the offer would describe nothing to
      // connect.
      const asked = exchange(here.createDataChannel('trial'));
      await here.setLocalDescription();
      await there.setRemoteDescription(here.localDescription!);
      await there.setLocalDescription();
      await here.setRemoteDescription(there.localDescription!);
      return Promise.all([asked, answered]);
    },
    { iceServer: relay.iceServer as RTCIceServer, size: MEGABYTE },
  );
  expect(outcome).toEqual([MEGABYTE, MEGABYTE]);
});
