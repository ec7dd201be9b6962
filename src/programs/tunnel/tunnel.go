// The tunnel: connections through it, and whether its other end still answers. Nothing here connects directly.
package main

import (
	"context"
	"errors"
	"net"
	"net/netip"
	"strconv"
	"strings"
	"sync"
	"time"

	"golang.zx2c4.com/wireguard/conn"
	"golang.zx2c4.com/wireguard/device"
	"gvisor.dev/gvisor/pkg/tcpip/adapters/gonet"
	"gvisor.dev/gvisor/pkg/tcpip/stack"
)

const (
	handshakeWait = 10 * time.Second
	// A peer that lives acknowledges data within ten seconds, also when the target says nothing.
	connectLimit = 25 * time.Second
	// What an address gets before the name's next one is tried.
	addressLimit = 4 * time.Second
)

type tunnel struct {
	config *config
	stack  *stack.Stack
	device *device.Device
	names  *nameLookup
	// Held while the peers are looked for.
	search sync.Mutex
}

func openTunnel(c *config, peers string) (*tunnel, error) {
	s, link, err := newStack(c)
	if err != nil {
		return nil, err
	}
	d := device.NewDevice(link, conn.NewStdNetBind(), device.NewLogger(device.LogLevelSilent, ""))
	if err := d.IpcSet(c.deviceSettings()); err != nil {
		return nil, err
	}
	if err := d.IpcSet(peers); err != nil {
		return nil, err
	}
	return &tunnel{config: c, stack: s, device: d, names: newNameLookup(c, s)}, d.Up()
}

// No peer answers. It may have moved: the device sends its next greeting to where its name leads now.
func (t *tunnel) missPeers() {
	report("handshake")
	if !t.search.TryLock() {
		return
	}
	go func() {
		defer t.search.Unlock()
		if peers, err := t.config.findPeers(); err == nil {
			t.device.IpcSet(peers)
		}
	}()
}

// When the peer is why there is no connection, that is reported before the connection fails.
func (t *tunnel) dial(asked context.Context, _, target string) (net.Conn, error) {
	ctx, cancel := context.WithTimeout(asked, connectLimit)
	defer cancel()
	watch := time.AfterFunc(handshakeWait, func() {
		if time.Since(t.figures().handshake) > device.RejectAfterTime {
			t.missPeers()
			cancel()
		}
	})
	defer watch.Stop()

	before := t.figures()
	connection, err := t.connect(ctx, target)
	if err != nil && errors.Is(ctx.Err(), context.DeadlineExceeded) {
		if after := t.figures(); after.tx > before.tx && after.rx == before.rx {
			t.missPeers()
		}
	}
	return connection, err
}

func (t *tunnel) connect(ctx context.Context, target string) (net.Conn, error) {
	host, portText, _ := net.SplitHostPort(target)
	port, err := strconv.ParseUint(portText, 10, 16)
	if err != nil {
		return nil, err
	}
	addresses, err := t.names.find(ctx, host)
	for at, address := range addresses {
		limit := addressLimit
		if at == len(addresses)-1 {
			limit = connectLimit
		}
		attempt, cancel := context.WithTimeout(ctx, limit)
		full, protocol := inStack(netip.AddrPortFrom(address, uint16(port)))
		var connection net.Conn
		connection, err = gonet.DialContextTCP(attempt, t.stack, full, protocol)
		cancel()
		if err == nil {
			return connection, nil
		}
	}
	return nil, err
}

// Of all peers together.
type figures struct {
	handshake time.Time
	rx, tx    int64
}

func (t *tunnel) figures() (sum figures) {
	text, _ := t.device.IpcGet()
	var seconds int64
	for _, line := range strings.Split(text, "\n") {
		name, value, _ := strings.Cut(line, "=")
		number, _ := strconv.ParseInt(value, 10, 64)
		switch name {
		case "rx_bytes":
			sum.rx += number
		case "tx_bytes":
			sum.tx += number
		case "last_handshake_time_sec":
			seconds = number
		case "last_handshake_time_nsec":
			if at := time.Unix(seconds, number); seconds > 0 && at.After(sum.handshake) {
				sum.handshake = at
			}
		}
	}
	return sum
}

func (t *tunnel) reportFigures() {
	var told figures
	for range time.Tick(time.Second) {
		now := t.figures()
		if now == told {
			continue
		}
		told = now
		status := event{"event": "status", "rx": now.rx, "tx": now.tx}
		if !now.handshake.IsZero() {
			status["handshake"] = now.handshake.UTC().Format(time.RFC3339Nano)
		}
		say(status)
	}
}
