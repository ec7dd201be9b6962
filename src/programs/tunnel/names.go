// Looks names up through the tunnel, and nowhere else: neither the system's name servers nor its hosts file are asked.
package main

import (
	"context"
	"crypto/rand"
	"encoding/binary"
	"errors"
	"net/netip"
	"strings"
	"sync"
	"time"

	"golang.org/x/net/dns/dnsmessage"
	"gvisor.dev/gvisor/pkg/tcpip/adapters/gonet"
	"gvisor.dev/gvisor/pkg/tcpip/stack"
)

const (
	answerWait = 1500 * time.Millisecond
	maxKeep    = 5 * time.Minute
	maxKnown   = 1000
	// The most that passes every network in one piece.
	maxAnswerBytes = 1232
)

// For a configuration that names no server which the tunnel can reach.
var publicServers = []netip.Addr{netip.MustParseAddr("1.1.1.1"), netip.MustParseAddr("2606:4700:4700::1111")}

var errNotFound = errors.New("no address that the tunnel can reach")

type answer struct {
	addresses []netip.Addr
	until     time.Time
}

type nameLookup struct {
	config  *config
	stack   *stack.Stack
	servers []netip.Addr
	lock    sync.Mutex
	known   map[string]answer
}

func newNameLookup(c *config, s *stack.Stack) *nameLookup {
	n := &nameLookup{config: c, stack: s, known: map[string]answer{}}
	if n.servers = n.reachable(c.nameServers...); len(n.servers) == 0 {
		n.servers = n.reachable(publicServers...)
	}
	return n
}

func (n *nameLookup) reachable(addresses ...netip.Addr) (kept []netip.Addr) {
	for _, address := range addresses {
		if n.config.canReach(address) {
			kept = append(kept, address)
		}
	}
	return kept
}

// Answers at least one address, or an error.
func (n *nameLookup) find(ctx context.Context, host string) ([]netip.Addr, error) {
	if address, err := netip.ParseAddr(host); err == nil {
		if address = address.Unmap(); !n.config.canReach(address) {
			return nil, errNotFound
		}
		return []netip.Addr{address}, nil
	}
	n.lock.Lock()
	kept := n.known[host]
	n.lock.Unlock()
	if time.Now().Before(kept.until) {
		return kept.addresses, nil
	}
	found, err := n.search(ctx, host)
	if err != nil {
		return nil, err
	}
	n.lock.Lock()
	defer n.lock.Unlock()
	if len(n.known) >= maxKnown {
		n.known = map[string]answer{}
	}
	n.known[host] = found
	return found.addresses, nil
}

func (n *nameLookup) search(ctx context.Context, host string) (answer, error) {
	var names []string
	if !strings.Contains(host, ".") {
		for _, domain := range n.config.searchDomains {
			names = append(names, host+"."+domain)
		}
	}
	for _, text := range append(names, strings.TrimSuffix(host, ".")) {
		name, err := dnsmessage.NewName(text + ".")
		if err != nil {
			return answer{}, err
		}
		// IPv4 first: many providers hand out an IPv6 address that leads nowhere.
		for _, kind := range []dnsmessage.Type{dnsmessage.TypeA, dnsmessage.TypeAAAA} {
			reply, err := n.askAround(ctx, dnsmessage.Question{Name: name, Type: kind, Class: dnsmessage.ClassINET})
			if err != nil {
				return answer{}, err
			}
			if found := n.read(reply); len(found.addresses) > 0 {
				return found, nil
			}
		}
	}
	return answer{}, errNotFound
}

func (n *nameLookup) read(reply *dnsmessage.Message) (found answer) {
	keep := maxKeep
	for _, record := range reply.Answers {
		if life := time.Duration(record.Header.TTL) * time.Second; life < keep {
			keep = life
		}
		switch body := record.Body.(type) {
		case *dnsmessage.AResource:
			found.addresses = append(found.addresses, n.reachable(netip.AddrFrom4(body.A))...)
		case *dnsmessage.AAAAResource:
			found.addresses = append(found.addresses, n.reachable(netip.AddrFrom16(body.AAAA))...)
		}
	}
	found.until = time.Now().Add(keep)
	return found
}

// Asks the servers in turn, and again as long as one of them has only been silent.
func (n *nameLookup) askAround(ctx context.Context, question dnsmessage.Question) (*dnsmessage.Message, error) {
	for isWorthAgain := true; isWorthAgain; {
		isWorthAgain = false
		for _, server := range n.servers {
			if ctx.Err() != nil {
				return nil, ctx.Err()
			}
			deadline := time.Now().Add(answerWait)
			reply, err := n.ask(server, question, deadline)
			if err == nil && (reply.RCode == dnsmessage.RCodeSuccess || reply.RCode == dnsmessage.RCodeNameError) {
				return reply, nil
			}
			isWorthAgain = isWorthAgain || !time.Now().Before(deadline)
		}
	}
	return nil, errNotFound
}

func (n *nameLookup) ask(server netip.Addr, question dnsmessage.Question, deadline time.Time) (*dnsmessage.Message, error) {
	var id [2]byte
	rand.Read(id[:])
	longAnswers := dnsmessage.Resource{Body: &dnsmessage.OPTResource{}}
	longAnswers.Header.SetEDNS0(maxAnswerBytes, dnsmessage.RCodeSuccess, false)
	query := dnsmessage.Message{
		Header:      dnsmessage.Header{ID: binary.BigEndian.Uint16(id[:]), RecursionDesired: true},
		Questions:   []dnsmessage.Question{question},
		Additionals: []dnsmessage.Resource{longAnswers},
	}
	packed, err := query.Pack()
	if err != nil {
		return nil, err
	}
	full, protocol := inStack(netip.AddrPortFrom(server, 53))
	socket, err := gonet.DialUDP(n.stack, nil, &full, protocol)
	if err != nil {
		return nil, err
	}
	defer socket.Close()
	socket.SetDeadline(deadline)
	if _, err := socket.Write(packed); err != nil {
		return nil, err
	}
	for buffer := make([]byte, maxAnswerBytes); ; {
		size, err := socket.Read(buffer)
		if err != nil {
			return nil, err
		}
		var reply dnsmessage.Message
		if reply.Unpack(buffer[:size]) == nil && reply.Response && reply.ID == query.ID {
			return &reply, nil
		}
	}
}
