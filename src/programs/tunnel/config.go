// Reads the configuration in the one form that the application stores; the application has checked it already.
package main

import (
	"encoding/base64"
	"encoding/hex"
	"errors"
	"net"
	"net/netip"
	"strconv"
	"strings"
)

const defaultMtu = 1420

// One line of what the WireGuard library is told.
type setting struct{ name, value string }

type config struct {
	addresses     []netip.Addr
	nameServers   []netip.Addr
	searchDomains []string
	mtu           int
	settings      []setting
}

var keySettings = map[string]string{"PrivateKey": "private_key", "PublicKey": "public_key", "PresharedKey": "preshared_key"}

func parseConfig(text string) (*config, error) {
	c := &config{mtu: defaultMtu}
	for _, line := range strings.Split(text, "\n") {
		key, values, _ := strings.Cut(line, " = ")
		for _, value := range strings.Split(values, ", ") {
			if err := c.take(key, value); err != nil {
				return nil, err
			}
		}
	}
	if len(c.addresses) == 0 {
		return nil, errors.New("no address")
	}
	return c, nil
}

func (c *config) take(key, value string) (err error) {
	set := func(name, value string) { c.settings = append(c.settings, setting{name, value}) }
	var prefix netip.Prefix
	switch key {
	case "PrivateKey", "PublicKey", "PresharedKey":
		var bytes []byte
		bytes, err = base64.StdEncoding.DecodeString(value)
		set(keySettings[key], hex.EncodeToString(bytes))
	case "Address":
		prefix, err = parsePrefix(value)
		c.addresses = append(c.addresses, prefix.Addr())
	case "AllowedIPs":
		prefix, err = parsePrefix(value)
		set("allowed_ip", prefix.Masked().String())
	case "DNS":
		if server, notAnAddress := netip.ParseAddr(value); notAnAddress == nil {
			c.nameServers = append(c.nameServers, server)
		} else {
			c.searchDomains = append(c.searchDomains, value)
		}
	case "MTU":
		c.mtu, err = strconv.Atoi(value)
	case "Endpoint":
		set("endpoint", value)
	case "PersistentKeepalive":
		set("persistent_keepalive_interval", value)
	}
	return err
}

func parsePrefix(text string) (netip.Prefix, error) {
	if address, err := netip.ParseAddr(text); err == nil {
		return netip.PrefixFrom(address, address.BitLen()), nil
	}
	return netip.ParsePrefix(text)
}

// Where the peers are now, as settings for the device. Their names are the only ones that the system is asked for:
// there is no tunnel without them.
func (c *config) findPeers() (string, error) {
	var text strings.Builder
	var peer string
	for _, each := range c.settings {
		if each.name == "public_key" {
			peer = each.value
		}
		if each.name != "endpoint" {
			continue
		}
		address, err := net.ResolveUDPAddr("udp", each.value)
		if err != nil {
			return "", err
		}
		text.WriteString("public_key=" + peer + "\nupdate_only=true\nendpoint=" + address.String() + "\n")
	}
	return text.String(), nil
}

func (c *config) deviceSettings() string {
	var text strings.Builder
	for _, each := range c.settings {
		if each.name != "endpoint" {
			text.WriteString(each.name + "=" + each.value + "\n")
		}
	}
	return text.String()
}

// Whether the tunnel has an address of its own to reach that one from.
func (c *config) canReach(address netip.Addr) bool {
	for _, own := range c.addresses {
		if own.Is4() == address.Is4() {
			return !address.IsLoopback()
		}
	}
	return false
}
